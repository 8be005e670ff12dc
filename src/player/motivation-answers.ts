import { DateTime } from 'luxon'
import type { WorkoutRecordRepository } from '../domain/rides/workout-record-repository'
import type { MemberSettingRepository } from '../members/member-setting-repository'
import type { MemberSettingService } from '../members/member-settings'

const prefix = 'Motivation-'

/**
 * Riders can say how motivated they are before the ride is in the database. Until then their answer is kept in the setting with this key.
 */
export const motivationKey = (rideGuid: string) => prefix + rideGuid

type Rides = Pick<WorkoutRecordRepository, 'update'>

/** Stores in the ride how motivated the rider was. False if there is no such ride. */
export const storeMotivation = (rides: Rides, rideGuid: string, motivation: number): Promise<boolean> =>
  rides.update({ id: rideGuid, motivation, updated: DateTime.utc(), isSynchronized: false })

/** Keeps the answer about the rider's motivation if they choose another workout after answering, which starts a new ride. */
export async function moveMotivation(
  settings: Pick<MemberSettingService, 'value' | 'addOrUpdate' | 'deleteByIdBatch'>,
  from: string,
  to: string,
): Promise<void> {
  const answer = settings.value(motivationKey(from))
  if (answer === null) return
  await settings.addOrUpdate(motivationKey(to), answer, { sync: false })
  await settings.deleteByIdBatch([motivationKey(from)])
}

/** Stores in the rides of all members what they have answered about their motivation, if a crash has prevented that. */
export async function storeWaitingMotivation(settings: Pick<MemberSettingRepository, 'all' | 'deleteById'>, rides: Rides): Promise<void> {
  const waiting = await settings.all({ filter: { id: { between: { low: prefix, high: `${prefix}~` } } } })
  for (const { id, memberId, value } of waiting) {
    if (await storeMotivation(rides, id.slice(prefix.length), value)) await settings.deleteById(id, undefined, memberId)
  }
}
