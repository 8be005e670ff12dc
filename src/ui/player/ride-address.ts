import type { RecommendationReason } from '../../enums/planning'
import type { GroupRoomInfo } from '../../groupride/protocol'
import type { MockRideOptions } from '../../player/mock-ride'

/** The ride that an address names: a workout that is to be ridden, or a ride that is to go on. */
export type RideAddress =
  | {
      workoutId: number
      plannedActivityId: string | null
      recommendationReason: RecommendationReason | null
      /** With others. The member is in their room already. */
      groupSessionInfo?: GroupRoomInfo
    }
  | { workoutRecordId: string }

/** What a planned group workout adds to its room. */
interface PlannedGroupRide {
  plannedActivityIdToAssociate: string | null
  recommendationReason: RecommendationReason | null
}

const groupPrefix = 'group:'

/** Names the ride in a room that the member has just joined. */
export const groupRidePath = (room: GroupRoomInfo, planned?: PlannedGroupRide) =>
  `/workoutplayer/${encodeURIComponent(groupPrefix + JSON.stringify({ ...room, ...planned }))}`

function groupRideAt(text: string): RideAddress | undefined {
  try {
    const { plannedActivityIdToAssociate = null, recommendationReason = null, ...room } = JSON.parse(text)
    const { workoutId, id, roomId } = room
    if (typeof workoutId !== 'number' || typeof id !== 'string' || typeof roomId !== 'string') return undefined
    return { workoutId, plannedActivityId: plannedActivityIdToAssociate, recommendationReason, groupSessionInfo: room }
  } catch {
    return undefined
  }
}

/** `id` is a workout's number, the 36 characters of a ride, or "group:" with a room. Anything else names nothing. */
export function rideAt(id: string, search: string): RideAddress | undefined {
  if (id.startsWith(groupPrefix)) return groupRideAt(id.slice(groupPrefix.length))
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
  if (!('workoutId' in other) || one.groupSessionInfo?.id !== other.groupSessionInfo?.id) return false
  return one.workoutId === other.workoutId && one.recommendationReason === other.recommendationReason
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
