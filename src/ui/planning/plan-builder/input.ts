import { CustomPlanDiscipline } from '../../../enums/calendar'
import { ExperienceLevel, FtpEvaluationMode } from '../../../enums/planning'
import type { PlanBuilderInput } from '../../../planning/plans'
import type { PlanEventModel } from '../races/plan-event'
import type { PlanBuilderViewModel } from './model'

/** Returns everything that the web service needs to build the member's training plan. */
export function planInputOf(vm: PlanBuilderViewModel): PlanBuilderInput {
  const { isAlteringByBlock, noGoalEvents } = vm
  const stageRaceIds = vm.eventIdToStageRaceIdMapping
  const racesOf = (events: readonly PlanEventModel[]) =>
    events.map(({ id, date, discipline }) => ({ id, date, discipline, stageEventId: stageRaceIds.get(id) }))
  return {
    name: vm.planName,
    startDate: vm.startDate!,
    aEvents: racesOf(vm.aEvents),
    bEvents: racesOf(vm.bEvents),
    cEvents: racesOf(vm.cEvents),
    vacations: [...vm.allVacations],
    useOpeners: vm.useOpeners && !noGoalEvents,
    discipline:
      vm.planDiscipline === CustomPlanDiscipline.UNSPECIFIED_EVENT_TYPE ? CustomPlanDiscipline.RollingRoadRace : vm.planDiscipline,
    goalDiscipline: vm.goalDiscipline,
    experienceLevel: levels[vm.experienceLevel ?? ExperienceLevel.High],
    defaultVolume: vm.selectedPlanVolumeOption!,
    volumeChanges: [...vm.volumeChanges.values()],
    defaultTrainingDays: isAlteringByBlock ? null : vm.planTrainingDays,
    trainingDayChanges: isAlteringByBlock ? vm.blockTrainingDayChanges : [],
    noGoalEvents: noGoalEvents ? { end: vm.endDate?.startOf('week') ?? null } : null,
    planChanges: [...vm.planChanges.values()],
    ftpEvaluationMode: vm.isOptedIntoAutoAiFtp ? FtpEvaluationMode.Automatic : FtpEvaluationMode.Testing,
    adHocPlanId: null,
    useMastersPlan: vm.useMastersPlan,
  }
}

/** The member's experience level, as the web service knows it. It has no level for beginners, so they count as `Low`. */
const levels = {
  [ExperienceLevel.New]: ExperienceLevel.Low,
  [ExperienceLevel.Low]: ExperienceLevel.Low,
  [ExperienceLevel.Mid]: ExperienceLevel.Mid,
  [ExperienceLevel.High]: ExperienceLevel.High,
}
