import { Duration } from 'luxon'
import { workoutTextColumns } from '../../domain/workouts/workout-text'
import { WorkoutType } from '../../enums/activity'
import type { ProgressionId } from '../../enums/progression'
import { ClientSupportLevel } from '../../enums/services'
import type { WorkoutRow } from '../tables/workouts'
import { catalogueDate } from './catalogue-date'
import { profileIds } from './progressions'

/**
 * A part of a workout: so many seconds at a percentage of FTP. A name starts an interval, which lasts until the next name; null ends it.
 * Riders can lengthen the parts before the first and after the last interval. Use multiples of 15 seconds: the text file has times in
 * minutes, and a third of a minute has no exact decimal form.
 */
export type Step = readonly [seconds: number, ftpPercent: number, name?: string | null, text?: string]

export interface WorkoutPlan {
  id: number
  name: string
  description: string
  goals: string
  steps: readonly Step[]
  type?: WorkoutType
  /** The workout's training zone, and its difficulty within the zone (the level) from 1 to 10. */
  zone?: readonly [zone: ProgressionId, level: number, profile: keyof typeof profileIds]
  outsideEquivalentId?: number
  clientSupportLevel?: ClientSupportLevel
  /**
   * For FTP tests. In intervals with this name, riders go as hard as they can, without a target. The new FTP is their average power times
   * `ftpMultiplier`.
   */
  test?: { interval: string; ftpMultiplier: number }
  /**
   * For workouts that few riders complete: the numbers for the workout's effort, such as its TSS, include only the seconds before this one.
   */
  scoredUpTo?: number
  /** Texts that the rider sees in the optional cooldown after a ramp test. The keys are seconds since the cooldown began. */
  cooldownTexts?: Record<number, string>
}

/** Creates a workout's database row and the text of its file. */
export function workout(plan: WorkoutPlan): { row: WorkoutRow; text: string } {
  const text = workoutText(plan)
  const [progressionId = null, progressionLevel = null, profile] = plan.zone ?? []
  return {
    text,
    row: {
      id: plan.id,
      alternateDescription: null,
      ...effort(plan),
      clientSupportLevel: plan.clientSupportLevel ?? ClientSupportLevel.Default,
      created: catalogueDate,
      creatorId: 1,
      description: plan.description,
      externalProviderType: null,
      externalWorkoutId: null,
      ftpMultiplier: plan.test?.ftpMultiplier ?? null,
      goals: plan.goals,
      hasText: text.includes('[COURSE TEXT]'),
      ...workoutTextColumns(text),
      isActive: true,
      name: plan.name,
      outsideEquivalentId: plan.outsideEquivalentId ?? null,
      profileId: profile ? profileIds[profile] : null,
      progressionId,
      progressionLevel,
      type: plan.type ?? (plan.zone ? WorkoutType.Custom : WorkoutType.Standard),
      updated: catalogueDate,
    },
  }
}

export const warmUp = (seconds: number): Step[] => [
  [seconds - 240, 45, null, 'Spin easily and let your legs wake up.'],
  [120, 55],
  [120, 65],
]

/** A warm-up of twelve minutes with two short efforts, for workouts at or above threshold. */
export const hardWarmUp: readonly Step[] = [
  [180, 45, null, 'Spin easily and let your legs wake up.'],
  [180, 60],
  [120, 75],
  [60, 95, 'Short Effort 1', 'A minute to prepare you for what comes.'],
  [60, 50, 'Easy 1'],
  [60, 100, 'Short Effort 2'],
  [60, 50, 'Easy 2'],
]

export const coolDown = (seconds: number): Step[] => [[seconds, 45, null, 'Well done. Ease off and let your heart rate come down.']]

/** Repeats the steps of a workout. A "#" in a name is replaced by the number of the round; texts are shown in the first round only. */
export const rounds = (count: number, ...steps: Step[]): Step[] =>
  Array.from({ length: count }, (_, round) =>
    steps.map(([seconds, percent, name, text]): Step => [seconds, percent, name?.replace('#', `${round + 1}`), round ? undefined : text]),
  ).flat()

function workoutText({ steps, test, cooldownTexts = {} }: WorkoutPlan): string {
  const end = steps.reduce((sum, [seconds]) => sum + seconds, 0)
  const course: string[] = []
  const intervals = [{ start: 0, end, name: 'Workout' }]
  let interval: (typeof intervals)[number] | undefined
  const texts: string[] = []
  let start = 0
  for (const [seconds, percent, name, text] of steps) {
    course.push(`${start / 60}\t${percent}`, `${(start + seconds) / 60}\t${percent}`)
    if (name) intervals.push((interval = { start, end: start + seconds, name }))
    else if (name === null) interval = undefined
    else if (interval) interval.end = start + seconds
    if (text) texts.push(`${start}\t${text}\t${readingTime(text)}`)
    start += seconds
  }
  const cooldown = Object.entries(cooldownTexts).map(([offset, text]) => `${end}\t${text}\t${readingTime(text)}\t\t\t\t\t${offset}`)
  const tests = intervals.filter(({ name }) => test && name.startsWith(test.interval))
  return [
    ...section('COURSE DATA', course),
    ...(cooldown.length ? [`COOLDOWN TEXT START ${end}`] : []),
    ...section('COURSE TEXT', [...texts, ...cooldown]),
    ...section(
      'INTERVAL DATA',
      intervals.map((interval) => `${interval.start}\t${interval.end}\t${interval.name}${tests.includes(interval) ? '\tTest' : ''}`),
    ),
    ...section(
      'MODE DATA',
      tests.flatMap((interval) => [`${interval.start}\tslope\t4`, `${interval.end}\terg\t100`]),
    ),
    '',
  ].join('\r\n')
}

const section = (name: string, rows: readonly string[]) => (rows.length ? [`[${name}]`, ...rows, `[END ${name}]`] : [])

/** Returns how many seconds a rider who is out of breath needs to read a text, at about eight letters per second. */
const readingTime = (text: string) => Math.max(8, Math.ceil(text.length / 8))

/**
 * Calculates the numbers that describe a workout's effort: the results of a ride that holds every target, with the same formulas as for
 * real rides.
 */
function effort({ steps, scoredUpTo }: WorkoutPlan) {
  const course = steps.flatMap(([seconds, percent]) => Array<number>(seconds).fill(percent))
  const percents = course.slice(0, scoredUpTo)
  const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0)
  const rolling = percents.slice(29).map((_, at) => sum(percents.slice(at, at + 30)) / 30)
  const intensityFactor = (sum(rolling.map((percent) => percent ** 4)) / percents.length) ** 0.25 / 100
  return {
    /** The workout's kilojoules for a rider with an FTP of 100 W. Screens multiply them by the rider's FTP / 100. */
    averageFtpPercent: Math.round(sum(percents) / 100) / 10,
    duration: Duration.fromObject({ seconds: course.length }),
    intensityFactor: Math.round(intensityFactor * 1000) / 1000,
    tss: Math.round((percents.length * intensityFactor ** 2) / 36),
  }
}
