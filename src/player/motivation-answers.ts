import { DateTime } from 'luxon'
import type { WorkoutRecordRepository } from '../domain/rides/workout-record-repository'
import type { MemberSettingRepository } from '../members/member-setting-repository'
import type { MemberSettingService } from '../members/member-settings'

const prefix = 'Motivation-'

/** Key of the setting that holds the rider's answer about motivation until the ride has a row. */
export const motivationKey = (rideGuid: string) => prefix + rideGuid

type Rides = Pick<WorkoutRecordRepository, 'update'>

/** Stores the answer in the ride's row. False if there is no such ride. */
export const storeMotivation = (rides: Rides, rideGuid: string, motivation: number): Promise<boolean> =>
  rides.update({ id: rideGuid, motivation, updated: DateTime.utc(), isSynchronized: false })

/** Moves the answer to another ride, when the rider replaces the workout after answering. */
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

/** Stores the answers that were still waiting in settings when the application crashed, for the rides of all members. */
export async function storeWaitingMotivation(settings: Pick<MemberSettingRepository, 'all' | 'deleteById'>, rides: Rides): Promise<void> {
  const waiting = await settings.all({ filter: { id: { between: { low: prefix, high: `${prefix}~` } } } })
  for (const { id, memberId, value } of waiting) {
    if (await storeMotivation(rides, id.slice(prefix.length), value)) await settings.deleteById(id, undefined, memberId)
  }
}
