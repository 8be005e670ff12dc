import { DateTime, Duration } from 'luxon'
import type { FileSystem } from '../core/files/file-system'
import type { WorkoutRecordRow } from '../db/tables/rides'
import { replaceFile } from '../domain/helpers/replace-file'
import { rideFolder, rideStartEnding, rideStartPath } from '../domain/workouts/file-paths'

// When a ride begins, another process may lock the database for long. Until the ride is in the database, its data is kept in a file: if the
// application crashes meanwhile, nothing else tells whose ride it was.

export async function noteStart(files: FileSystem, ride: WorkoutRecordRow): Promise<void> {
  await replaceFile(files, rideStartPath(ride.id), JSON.stringify(ride))
}

/** Deletes the file with the data of a ride that has just begun. Called once the ride is in the database. */
export async function forgetStart(files: FileSystem, rideId: string): Promise<void> {
  const path = rideStartPath(rideId)
  if (await files.exists(path)) await files.delete(path)
}

/** Ids of the rides that have begun but may be missing in the database. */
export async function begunRides(files: FileSystem): Promise<string[]> {
  if (!(await files.exists(rideFolder))) return []
  const names = await files.getFiles(rideFolder)
  return names.filter((name) => name.endsWith(rideStartEnding)).map((name) => name.slice(0, -rideStartEnding.length))
}

export async function readStart(files: FileSystem, rideId: string): Promise<WorkoutRecordRow> {
  const ride = JSON.parse(await files.read(rideStartPath(rideId)))
  const [dateTime, updated] = [ride.dateTime, ride.updated].map((text) => DateTime.fromISO(text, { zone: 'utc' })) as [DateTime, DateTime]
  return { ...ride, dateTime, updated, duration: Duration.fromMillis(0) }
}
