import { ActivityType, WorkoutType } from '../../src/enums/activity'
import { RacePriority } from '../../src/enums/calendar'
import { AdaptationType, RpeModelAnswer } from '../../src/enums/coaching'
import { OpenType, PlannedActivityStatus } from '../../src/enums/planning'
import { Calendar, todayOf } from './calendar'
import { CheckStatus, Comparison } from './coaching'
import { updated } from './plans'
import { type Call, field, Refusal, type Resources } from './resource'
import { everybody, type Row, type Store } from './store'
import type { Scene, Switches } from './switches'
import { otherWorkout } from './zone-workouts'

/**
 * Proposes changes to a member's training in the next days. A member can answer a proposal only once, until a developer sets the scene
 * again that leads to it.
 */
export class Adaptations {
  readonly #answered = new Set<number>()

  constructor(
    private readonly store: Store,
    private readonly switches: () => Switches,
    private readonly now: () => number,
  ) {}

  /**
   * Prepares the members' calendars for a scene: a situation that a developer chooses to see a certain screen. Returns the members whose
   * calendar has changed.
   */
  begin(scene: Scene | null): number[] {
    this.#answered.clear()
    return this.store.members().filter((member) => {
      const rides = this.#rides(member)
      const hidden = scene === 'reveal-workout' ? rides[0] : undefined
      const changed = rides.filter((ride) => (ride.status === PlannedActivityStatus.Hidden) !== (ride === hidden))
      for (const ride of changed) {
        const status = ride === hidden ? PlannedActivityStatus.Hidden : PlannedActivityStatus.Revealed
        this.store.write('plannedActivity', member, { ...ride, status })
      }
      return changed.length > 0
    })
  }

  resources(): Resources {
    const { store } = this
    const answer = ({ member }: Call) => void this.#answered.add(member)
    return {
      'PUT v1/customplans/{id}/adapt': (call) => {
        const { changed, removed } = this.#proposal(call.member)
        const isKept = ({ id }: Row) => call.body.deletedWorkoutsToKeep?.includes(id)
        answer(call)
        for (const { id } of removed.filter((ride) => !isKept(ride))) store.remove('plannedActivity', call.member, id)
        return updated(
          [...changed, ...removed.filter(isKept)].map((ride) => store.write('plannedActivity', call.member, ride)),
          removed.filter((ride) => !isKept(ride)).map(({ id }) => id),
        )
      },
      'GET v1/customplans/{id}/adapt/overview': ({ member }) => this.#overview(member),
      'GET v1/customplans/adapt/status': ({ member }) => {
        const { changed, removed } = this.#proposal(member)
        const activities = [...changed, ...removed]
        return {
          ...this.#overview(member),
          customPlanId: activities[0]?.customPlanId ?? null,
          adaptationType: activities.length ? AdaptationType.MissedWorkouts : AdaptationType.None,
          pendingActivities: activities.map(({ id }) => id),
          deletedPlannedActivitiesRampTestDays: removed.map(({ id }) => id),
        }
      },
      'PUT v1/customplans/adapt/dismiss': (call) => {
        answer(call)
        return updated([])
      },
      'GET v1/customplans/adapt/new-status': ({ member }) => this.#betterWorkout(member),
      'GET v1/post-workout/workout-reveal': ({ member }) => {
        const answer = this.#betterWorkout(member)
        return answer && 'revealData' in answer ? answer : null
      },
      'POST v1/customplans/accept-rpe-adaptation': (call) => {
        const activity = store.one('plannedActivity', call.member, field(call.body, 'updatedPlannedActivityId'))
        const workout = store.one('workout', call.member, field(call.body, 'replacementWorkoutId'))
        if (!activity || !workout) throw new Refusal(404, 'There is no such planned activity or workout')
        answer(call)
        store.write('plannedActivity', call.member, withWorkout(activity, workout))
      },
    }
  }

  /** A member's planned inside workouts from today on, the earliest first. */
  #rides(member: number): Row[] {
    const today = todayOf(this.store, member, this.now())
    return new Calendar(this.store, member, this.now)
      .planned(today)
      .filter(({ openType, racePriority, workoutId, workoutRecordId }) => {
        if (!workoutId || workoutRecordId || openType !== OpenType.None || racePriority !== RacePriority.None) return false
        const { progressionId, type } = this.#workout(workoutId)
        return progressionId && type !== WorkoutType.Outside
      })
      .sort((a, b) => a.date.localeCompare(b.date))
  }

  #workout = (id: number): Row => this.store.one('workout', everybody, id)!

  /**
   * Proposes changes for the next three rides of a member's training plan: an easier workout, a rest day, and the removal of the third
   * ride.
   */
  #proposal(member: number): { changed: Row[]; removed: Row[] } {
    if (this.switches().scene !== 'adapt-plan' || this.#answered.has(member)) return { changed: [], removed: [] }
    const plans = this.store.all('customPlan', member).filter(({ adHocPlanId }) => adHocPlanId === null)
    const [first, second, third] = this.#rides(member).filter(({ customPlanId }) => plans.some(({ id }) => id === customPlanId))
    const easier = (ride: Row) => {
      const workout = this.#workout(ride.workoutId)
      const other = otherWorkout(this.store, workout)
      return withWorkout(ride, other.progressionLevel < workout.progressionLevel ? other : this.#workout(recoveryRide))
    }
    return { changed: [...(first ? [easier(first)] : []), ...(second ? [asRest(second)] : [])], removed: third ? [easier(third)] : [] }
  }

  /** The proposal also contains an easier workout for the ride that it would remove, as members may keep that ride. */
  #overview(member: number) {
    const { changed, removed } = this.#proposal(member)
    const today = todayOf(this.store, member, this.now())
    const phase = this.store.all('customPlanPhase', member).find(({ start, end }) => start <= today && end >= today)
    return {
      ...updated(
        [...changed, ...removed],
        removed.map(({ id }) => id),
      ),
      phaseEndDate: changed.length ? (phase?.end ?? null) : null,
    }
  }

  /**
   * Finds a better workout for a planned ride. If the workout of a ride is still hidden from the member, the better one is revealed in its
   * place. Otherwise the better one is proposed for the next ride.
   */
  #betterWorkout(member: number): object | null {
    const rides = this.#rides(member)
    const ride = rides.find(({ status }) => status === PlannedActivityStatus.Hidden) ?? rides[0]
    if (!ride) return null
    const better = otherWorkout(this.store, this.#workout(ride.workoutId), true)
    if (ride.status === PlannedActivityStatus.Hidden) {
      const { id: plannedActivityId, workoutId: originalWorkoutId, date: nextActivityDate, timeOfDay } = ride
      const facts = { plannedActivityId, originalWorkoutId, nextActivityDate, timeOfDay, isPartOfCustomPlan: ride.customPlanId !== null }
      return {
        adaptationReason: RpeModelAnswer.RpeReveal,
        revealData: { ...facts, idealWorkoutId: better.id, improvement: 0.12, isPlannedActivityRevealed: false },
        othersToReveal: [],
      }
    }
    if (this.switches().scene !== 'rpe-adaptation' || this.#answered.has(member)) return null
    const comparison = { status: CheckStatus.Success, relativeComparison: Comparison.TooEasy, improvement: 12, predictedFail: 8 }
    return { adaptationReason: RpeModelAnswer.RpeAdaptation, plannedActivityId: ride.id, replacementWorkoutId: better.id, comparison }
  }
}

/** Id of a workout that is easier than the easiest one of any training zone. */
const recoveryRide = 2803

const withWorkout = (ride: Row, { id, name, duration, tss }: Row): Row => ({
  ...ride,
  workoutId: id,
  name,
  duration,
  stressEstimateValue: tss,
})

const asRest = (ride: Row): Row => ({
  ...ride,
  type: ActivityType.Rest,
  workoutId: null,
  name: 'Rest Day',
  duration: '00:00:00',
  stressEstimateValue: 0,
})
