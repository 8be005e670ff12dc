import type { DayOfWeek } from '../enums/calendar'
import { DayIntensity, OpenType } from '../enums/planning'
import { translate } from '../members/locale/catalog'
import type { AppDbContext } from './context'
import { dayIntensities, groupRideAdvice, soloRideAdvice } from './messages'

/** How a training plan distributes its hard days over the week. */
export interface PlanStyle {
  /** Whether the plan is meant for older riders and leaves more time to recover. */
  isMasters: boolean
  /** Whether the plan has only easy and hard days, and none in between. */
  isPolarized: boolean
}

const polarizedPlans: readonly number[] = [252, 253, 254, 255, 256, 257]

/** Answers how a plan from the catalogue distributes its hard days over the week. */
export async function planStyle(db: Pick<AppDbContext, 'plans'>, planId: number): Promise<PlanStyle> {
  if (polarizedPlans.includes(planId)) return { isMasters: false, isPolarized: true }
  const plan = await db.plans
    .include('planCategory')
    .where((row) => row.id.is(planId))
    .firstOrDefaultAsync()
  return { isMasters: plan?.planCategory?.isMasters ?? false, isPolarized: false }
}

interface PlanDay extends Partial<PlanStyle> {
  isOpenRide?: boolean
  /** Whether the day should be easy, because it's in a recovery week or the member is tired. */
  isEasy?: boolean
}

/** How hard a plan usually makes this weekday. */
export function defaultDayIntensity(day: DayOfWeek, { isMasters, isPolarized, isOpenRide, isEasy }: PlanDay = {}): DayIntensity {
  const { None, EasyRide, Endurance, HardIntervals, HardRide } = DayIntensity
  if (isEasy) return EasyRide
  const hard = isOpenRide ? HardRide : HardIntervals
  const week = isPolarized
    ? [None, hard, Endurance, Endurance, hard, Endurance, Endurance]
    : [None, hard, EasyRide, isMasters ? Endurance : hard, EasyRide, hard, Endurance]
  return week[day] ?? None
}

/** Text for how hard a day is, such as "Easy"; empty for `None`. Observers that call this update when the language changes. */
export function dayIntensityLabel(intensity: DayIntensity, { isOpenRide, isEasy }: Pick<PlanDay, 'isOpenRide' | 'isEasy'> = {}): string {
  const { None, EasyRide, HardIntervals, HardRide } = DayIntensity
  // A ride without a workout has no intervals, so a day of hard intervals is called a hard ride then.
  const ridden = isOpenRide && intensity === HardIntervals ? HardRide : intensity
  const shown = isOpenRide && isEasy ? EasyRide : ridden
  return shown === None ? '' : translate(dayIntensities[shown])
}

const advice: Partial<Record<DayIntensity, keyof typeof soloRideAdvice>> = {
  [DayIntensity.EasyRide]: 'easy',
  [DayIntensity.Endurance]: 'endurance',
  [DayIntensity.HardIntervals]: 'hard',
  [DayIntensity.HardRide]: 'hard',
}

/** Advice for members who ride without a workout on a day that should be this hard. Empty for races. */
export function openRideDescription(type: OpenType, intensity: DayIntensity | null): string {
  const texts = { [OpenType.GroupRide]: groupRideAdvice, [OpenType.SoloRide]: soloRideAdvice }[type as OpenType.GroupRide]
  const kind = intensity && advice[intensity]
  return texts && kind ? translate(texts[kind]) : ''
}
