/** Steps in which a member builds a training plan, from its name until it's on the calendar. */
export enum PlanBuilderStage {
  PlanName = 0,
  TrainingLoad = 1,
  Volume = 2,
  Experience = 3,
  StartDate = 4,
  Events = 5,
  NoEvents = 6,
  Schedule = 7,
  Overview = 8,
  Completed = 9,
}

/** Names for the steps of building a plan, as used in addresses and logs. They aren't translated. */
export const stageNames: readonly string[] = [
  'Plan Name',
  'Training Load',
  'Volume',
  'Experience',
  'Start Date',
  'Events',
  'No Events',
  'Schedule',
  'Overview',
  'Completed',
]

export const planBuilderPath = '/plans/plan-builder'

export const stagePath = (stage: PlanBuilderStage) => `${planBuilderPath}/${stageNames[stage]!.toLowerCase().replace(' ', '-')}`
