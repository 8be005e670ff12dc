import type { Locale } from '../../enums/member'
import type { CyclingProgressionLevelChangeReasonSimplified, ProgressionId } from '../../enums/progression'
import { boolean, moment, number, type Row, table, text, withMemberKey } from '../shapes'

export const progression = table('Progression', {
  id: number.as<ProgressionId>().key,
  creatorId: number.in('memberId'),
  text,
  updated: moment,
})
export type ProgressionRow = Row<typeof progression>

export const progressionTranslation = table('Progression_Translation', {
  id: number.as<ProgressionId>().key.in('progressionId'),
  locale: text.as<Locale>(),
  text: text.orNull,
  updated: moment,
})

/** The level of difficulty that each member can now manage in each training zone. */
export const cyclingProgressionLevel = withMemberKey(
  table('CyclingProgressionLevel', {
    id: number.as<ProgressionId>().key,
    memberId: number,
    progressionLevel: number,
    updated: moment,
    changed: moment,
    previousLevel: number.orNull,
    reason: number.as<CyclingProgressionLevelChangeReasonSimplified>(),
    workoutRecordId: text.orNull,
    plannedActivityId: text.orNull,
  }),
  'memberId',
)
export type CyclingProgressionLevelRow = Row<typeof cyclingProgressionLevel>

export const cyclingProgressionLevelsHistory = table('CyclingProgressionLevelsHistory', {
  id: number.key,
  progressionId: number.as<ProgressionId>(),
  memberId: number,
  workoutRecordId: text.orNull,
  progressionLevel: number,
  keepScore: boolean,
  date: moment,
  updated: moment,
})
export type CyclingProgressionLevelsHistoryRow = Row<typeof cyclingProgressionLevelsHistory>
