import type { ClassificationRow } from '../../../db/tables/rides'
import { ProgressionId, WorkoutRecordMlClassificationType } from '../../../enums/progression'

/** How a ride went. It determines which survey the member gets after it. */
export enum RideOutcome {
  Pass = 0,
  SuperPass = 1,
  Struggle = 2,
  Fail = 3,
  CutShortPass = 4,
  CutShortFail = 5,
  OutsideWorkoutPass = 6,
  OutsideWorkoutFail = 7,
}

/** The surveys that the web service has for rides. Each is for a group of training zones and for one way in which a ride can go. */
export enum ClassificationLabel {
  EnduranceCutShort = 8,
  EnduranceOutsidePass = 9,
  EndurancePass = 10,
  EnduranceStruggle = 11,
  EnduranceSuperPass = 12,
  EnduranceTooIntense = 13,
  SweetSpotCutShort = 14,
  SweetSpotOutsidePass = 15,
  SweetSpotPass = 16,
  SweetSpotStruggle = 17,
  SweetSpotSuperPass = 18,
  SweetSpotTooIntense = 19,
  ThresholdCutShort = 20,
  ThresholdOutsidePass = 21,
  ThresholdPass = 22,
  ThresholdStruggle = 23,
  ThresholdSuperPass = 24,
  ThresholdTooIntense = 25,
  EndurancePassPLV3 = 26,
  EnduranceCutShortPLV3 = 27,
  EnduranceFailPLV3 = 28,
  SweetSpotPassPLV3 = 29,
  SweetSpotCutShortPLV3 = 30,
  SweetSpotFailPLV3 = 31,
  ThresholdPassPLV3 = 32,
  ThresholdCutShortPLV3 = 33,
  ThresholdFailPLV3 = 34,
}

/** How a ride went, for the survey directly after it. Null if there is no survey; "Pass" if the web service hasn't judged the ride. */
export function outcomeOf(classification: Pick<ClassificationRow, 'type' | 'isCutShort'> | null): RideOutcome | null {
  if (!classification) return RideOutcome.Pass
  return (classification.isCutShort ? outcomesCutShort : outcomes)[classification.type] ?? null
}

const Type = WorkoutRecordMlClassificationType

const outcomes: Partial<Record<WorkoutRecordMlClassificationType, RideOutcome>> = {
  [Type.Pass]: RideOutcome.Pass,
  [Type.SuperPass]: RideOutcome.SuperPass,
  [Type.Struggle]: RideOutcome.Struggle,
  [Type.Fail]: RideOutcome.Fail,
}

const outcomesCutShort: typeof outcomes = {
  [Type.Pass]: RideOutcome.CutShortPass,
  [Type.SuperPass]: RideOutcome.CutShortPass,
  [Type.Struggle]: RideOutcome.CutShortPass,
  [Type.Fail]: RideOutcome.CutShortFail,
}

/** How a ride went, for the survey in the ride's details. Unlike `outcomeOf` it's never null. */
export function outcomeInDetails(classification: Pick<ClassificationRow, 'type' | 'isCutShort'> | null): RideOutcome {
  if (!classification) return RideOutcome.Pass
  const { type, isCutShort } = classification
  if (isCutShort) return type === Type.Fail ? RideOutcome.CutShortFail : RideOutcome.CutShortPass
  return outcomesInDetails[type] ?? RideOutcome.Pass
}

const outcomesInDetails: typeof outcomes = {
  ...outcomes,
  [Type.CutShort]: RideOutcome.CutShortPass,
  [Type.OutsideWorkoutPass]: RideOutcome.OutsideWorkoutPass,
  [Type.OutsideWorkoutFail]: RideOutcome.OutsideWorkoutFail,
}

// The names of the web service's surveys consist of a group of training zones and a verdict, as in "SweetSpotPass".

type Family = 'Endurance' | 'SweetSpot' | 'Threshold'
type Verdict = 'CutShort' | 'OutsidePass' | 'Pass' | 'Struggle' | 'SuperPass' | 'TooIntense'

/** The web service's survey that suits a ride. Null if there is none for the ride's training zone. */
export function labelFor(
  progressionId: ProgressionId | null,
  status: WorkoutRecordMlClassificationType | null,
  isCutShort: boolean,
): ClassificationLabel | null {
  if (status === null) return ClassificationLabel.ThresholdOutsidePass
  const family = progressionId === null ? 'Threshold' : families[progressionId]
  const verdict = isCutShort ? 'CutShort' : (verdicts[status] ?? 'OutsidePass')
  return family ? ClassificationLabel[`${family}${verdict}`] : null
}

/** How a ride went, judging by the survey that it has. Null without a survey, or if this release doesn't know the survey. */
export function outcomeForLabel(label: ClassificationLabel | null): RideOutcome | null {
  if (label === null) return null
  const verdict = ClassificationLabel[label]?.replace(/^(Endurance|SweetSpot|Threshold)/, '')
  return outcomesByVerdict[verdict as Verdict] ?? null
}

const families: Partial<Record<ProgressionId, Family>> = {
  [ProgressionId.Endurance]: 'Endurance',
  [ProgressionId.Tempo]: 'SweetSpot',
  [ProgressionId.SweetSpot]: 'SweetSpot',
  [ProgressionId.Threshold]: 'Threshold',
  [ProgressionId.VO2Max]: 'Threshold',
  [ProgressionId.Anaerobic]: 'Threshold',
  [ProgressionId.Sprint]: 'Threshold',
}

const verdicts: Partial<Record<WorkoutRecordMlClassificationType, Verdict>> = {
  [Type.CutShort]: 'CutShort',
  [Type.Pass]: 'Pass',
  [Type.Struggle]: 'Struggle',
  [Type.SuperPass]: 'SuperPass',
  [Type.Fail]: 'TooIntense',
  [Type.OutsideWorkoutFail]: 'TooIntense',
}

const outcomesByVerdict: Record<Verdict, RideOutcome> = {
  CutShort: RideOutcome.CutShortFail,
  OutsidePass: RideOutcome.OutsideWorkoutPass,
  Pass: RideOutcome.Pass,
  Struggle: RideOutcome.Struggle,
  SuperPass: RideOutcome.SuperPass,
  TooIntense: RideOutcome.Fail,
}
