import { Duration } from 'luxon'
import { StressEstimateType } from '../../../enums/activity'
import { RacePriority } from '../../../enums/calendar'
import { newRace, newTour, newTriathlon, RaceFormOf, SceneOwner, stage } from './test-races'

const done = {
  isManualComplete: true,
  actualDuration: Duration.fromObject({ hours: 5 }),
  actualNotes: 'Wind from the sea',
  actualStressEstimateType: StressEstimateType.Tss,
  actualStressEstimateValue: -1,
  actualTss: 260,
}

/** The form of a race with priority C, whose name is longer than those of the other priorities. */
export const Race = () => <RaceFormOf event={newRace({ racePriority: RacePriority.C })} />
export const RaceDone = () => (
  <RaceFormOf
    event={newRace({ ...done, existingEvent: true })}
    isPersisted
    vm={new SceneOwner({ isCalendarUpdate: true, isCalendarView: true })}
  />
)
export const StageRace = () => <RaceFormOf event={newTour()} />
export const Stage = () => (
  <RaceFormOf event={newTour({ events: [stage('a', 70), stage('b', 71), stage('c', 72)] })} currentViewEventId="b" />
)
export const Triathlon = () => <RaceFormOf event={newTriathlon()} />
export const Swim = () => {
  const race = newTriathlon()
  return <RaceFormOf event={race} currentViewEventId={race.events[0]!.id} />
}
export const Leg = () => {
  const race = newTriathlon()
  const vm = new SceneOwner({ isCalendarUpdate: true, isCalendarView: true })
  return <RaceFormOf vm={vm} event={race} currentViewEventId={race.events[1]!.id} isPersisted showAndDisableStageRaceFields />
}
export const German = Stage
