import type { DateTime } from 'luxon'
import { RacePriority } from '../../enums/calendar'
import { translate } from '../../members/locale/catalog'
import type { PlanPhase } from '../../planning/plans'
import { fieldRule } from '../kit/form-rule'
import { dayFault } from './form-rules'
import { planRuleMessages as texts } from './messages'

// Validation rules that keep training plans and races apart. All days are midnight UTC, and weeks begin on Monday. If a day is missing or
// invalid, only `IsDay` reports it.

export type ExistingPlan = Pick<PlanPhase, 'id' | 'name' | 'start' | 'end'>

/** Validates that something can be planned for the day in this field. The form's `today` is the date in the member's time zone. */
export const IsDay = (message: string) =>
  fieldRule<{ today: DateTime }>('validDate', (day, { today }) => (dayFault(day, today) ? message : null))

export const IsFrom = <Form extends object>(earliest: (form: Form) => DateTime | null, message: string) =>
  fieldRule<Form>('validMinDate', (day: DateTime | null, form) => {
    const limit = earliest(form)
    return day?.isValid && limit && day < limit ? message : null
  })

export const IsUpTo = <Form extends object>(latest: (form: Form) => DateTime | null, message: string) =>
  fieldRule<Form>('validMaxDate', (day: DateTime | null, form) => {
    const limit = latest(form)
    return day?.isValid && limit && day > limit ? message : null
  })

/** Validates the last day of a training plan that begins on the form's `startDate`. */
export const EndsAfterStart = (message: string) =>
  fieldRule<{ startDate: DateTime | null }>('validEndDate', (day: DateTime | null, { startDate }) =>
    !day || (day.isValid && startDate && startDate <= day) ? null : message,
  )

interface PlannedRace {
  planStartDate: DateTime | null
  racePriority: RacePriority
  existingPlans: readonly ExistingPlan[]
}

/** Validates that a race of priority A doesn't lie in the plan's first week. */
export const IsAfterStartWeek = (message: string) =>
  fieldRule<Pick<PlannedRace, 'planStartDate' | 'racePriority'>>(
    'validMinWeekDate',
    (day: DateTime | null, { planStartDate, racePriority }) =>
      racePriority === RacePriority.A && day?.isValid && planStartDate && day.startOf('week') <= planStartDate.startOf('week')
        ? message
        : null,
  )

interface EditedPlan {
  existingPlans: readonly ExistingPlan[]
  /** Id of the training plan that is edited. That plan is also in `existingPlans`. */
  customPlanId: string | null
}

const othersThan = ({ existingPlans, customPlanId }: EditedPlan) => existingPlans.filter(({ id }) => id !== customPlanId)

export const StartsApartFromPlans = () =>
  fieldRule<EditedPlan>('validStartDate', (day: DateTime | null, form) => {
    const plan = day?.isValid && othersThan(form).find(({ start, end }) => start <= day && day <= end)
    return plan ? translate(texts.startsTooEarly, { plan: plan.name }) : null
  })

export const EndsApartFromPlans = () =>
  fieldRule<EditedPlan & { startDate: DateTime | null }>('endDateValidator', (day: DateTime | null, form) => {
    const { startDate } = form
    const plan = day?.isValid && startDate && othersThan(form).find(({ start, end }) => startDate <= end && start <= day)
    return plan ? translate(texts.endsTooLate, { plan: plan.name }) : null
  })

/**
 * Validates that a race lies in no other training plan of the member, and that no other plan overlaps the days between the start of the
 * race's own plan and the race.
 */
export const IsApartFromPlans = () =>
  fieldRule<PlannedRace>('eventMustNotConflictWithExistingPlans', (day: DateTime | null, { existingPlans, planStartDate }) => {
    const isNear = ({ start, end }: ExistingPlan) => day! >= start && (day! <= end || (planStartDate !== null && planStartDate < end))
    const plan = day?.isValid && existingPlans.find(isNear)
    return plan ? translate(texts.raceInPlan, { plan: plan.name }) : null
  })

/** Validates that no other training plan begins in the week of rest after a race of priority A. */
export const RestsApartFromPlans = () =>
  fieldRule<PlannedRace>('aEventsRestWeekMustNotOverlapExistingPlans', (day: DateTime | null, { existingPlans, racePriority }) => {
    const plan = racePriority === RacePriority.A && day?.isValid && restWeekPlanAt(day, existingPlans)
    return plan ? translate(texts.restInPlan, { plan: plan.name }) : null
  })

export const restWeekPlanAt = (day: DateTime, plans: readonly ExistingPlan[]): ExistingPlan | undefined =>
  plans.find(({ start, end }) => start.startOf('week').minus({ weeks: 1 }) <= day && day <= end)

/** A race whose distance in days to other races is checked. For a stage race as a whole, `id` is that of its group of stages. */
export interface SpacedRace {
  id: string
  date: DateTime | null
  racePriority: RacePriority
  plannedActivityGroupId?: string | null
}

/** True if a race of priority A is eight weeks or less from another one: riders can't be at their best for both. */
export function isTooNearToAnother(race: SpacedRace, aRaces: readonly SpacedRace[]): boolean {
  const { id, date, plannedActivityGroupId: groupId, racePriority } = race
  if (racePriority !== RacePriority.A || !date?.isValid) return false
  const from = date.minus({ weeks: 8 })
  const to = date.plus({ weeks: 8 })
  const isOther = (other: SpacedRace) =>
    other.id !== id && other.plannedActivityGroupId !== id && (!groupId || other.plannedActivityGroupId !== groupId)
  return aRaces.some((other) => isOther(other) && other.date && from <= other.date && other.date <= to)
}

export const IsFarFromOtherRaces = (message: string) =>
  fieldRule<{ aRaces: readonly SpacedRace[] }>('aEventsMustBeAtLeast8WeeksApart', (race: SpacedRace | null, { aRaces }) =>
    race && isTooNearToAnother(race, aRaces) ? message : null,
  )
