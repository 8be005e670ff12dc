// Paths for the files of workouts and rides, relative to the data directory. The ids in them come from the web service and are checked
// first, so that no path leads to a file elsewhere.

/** Aspect ratios (width to height) in which each ride's picture is drawn. */
export enum AspectRatio {
  Normal = '3:2',
  WideScreen = '21:9',
}

/** Path of a workout's encrypted text file. */
export const workoutFilePath = (workoutId: number): string => `Workouts/${wholeNumber(workoutId)}.txt`

/** Path of a ride's file, which is plain text. */
export const rideFilePath = (rideId: string): string => `${rideFolder}/${plainName(rideId)}.txt`

/** Path of the file that keeps the data of a ride's database row until the database could be written. */
export const rideStartPath = (rideId: string): string => `${rideFolder}/${plainName(rideId)}${rideStartEnding}`
export const rideStartEnding = '.start.json'

export const rideSvgPath = (rideId: string, aspectRatio: AspectRatio): string => `${imagePath(rideId, aspectRatio)}.svg`
export const ridePngPath = (rideId: string, aspectRatio: AspectRatio): string => `${imagePath(rideId, aspectRatio)}.png`

export const rideFolder = 'WorkoutRecords'

/** The file name has "x" instead of ":" in the aspect ratio, as Windows doesn't allow ":" in names. */
const imagePath = (rideId: string, aspectRatio: AspectRatio) => `${rideFolder}/${plainName(rideId)}-${aspectRatio.replace(':', 'x')}`

function wholeNumber(workoutId: number): number {
  if (Number.isInteger(workoutId)) return workoutId
  throw new Error(`"${workoutId}" is no workout's id: those are whole numbers`)
}

function plainName(rideId: string): string {
  if (/^[\w-]+$/.test(rideId)) return rideId
  throw new Error(`"${rideId}" is no ride's id: those have letters, digits, "-" and "_" only`)
}
