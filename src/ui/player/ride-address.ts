import type { RecommendationReason } from '../../enums/planning'
import type { MockRideOptions } from '../../player/mock-ride'

/** The ride that an address names: a workout that is to be ridden, or a ride that is to go on. */
export type RideAddress =
  { workoutId: number; plannedActivityId: string | null; recommendationReason: RecommendationReason | null } | { workoutRecordId: string }

/** `id` is a workout's number, or the 36 characters of a ride. Anything else names nothing. */
export function rideAt(id: string, search: string): RideAddress | undefined {
  if (/^\d+$/.test(id)) {
    const query = new URLSearchParams(search)
    const reason = Number.parseInt(query.get('recommendationReason') ?? '', 10)
    return {
      workoutId: Number(id),
      plannedActivityId: query.get('plannedActivityId'),
      recommendationReason: Number.isNaN(reason) ? null : reason,
    }
  }
  return id.length === 36 ? { workoutRecordId: id.toLowerCase() } : undefined
}

/** Another planned activity or letter case is no other ride. */
export function isSameRide(one: RideAddress | undefined, other: RideAddress | undefined): boolean {
  if (!one || !other) return one === other
  if ('workoutRecordId' in one) return 'workoutRecordId' in other && one.workoutRecordId === other.workoutRecordId
  return 'workoutId' in other && one.workoutId === other.workoutId && one.recommendationReason === other.recommendationReason
}

/** Testers ask in the address for a ride that is made up at once. */
export function mockRideAt(search: string): MockRideOptions | null {
  const query = new URLSearchParams(search)
  if (query.get('adminComplete') !== 'true') return null
  const pause = Number(query.get('adminCompletePauseGapSeconds'))
  return {
    multiplier: Number(query.get('adminCompleteMultiplier')) || 1,
    pauseGapSeconds: Number.isFinite(pause) ? Math.min(Math.max(pause, 0), 3600) : 0,
  }
}
