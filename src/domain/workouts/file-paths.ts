// Paths of workouts and rides, relative to the data directory. They contain ids from the web service, which are checked first,
// so that none leads to a file elsewhere.

/** Aspect ratios of a ride's pictures, width to height. */
export enum AspectRatio {
  Normal = '3:2',
  WideScreen = '21:9',
}

/** Path of a workout's encrypted text file. */
export const workoutFilePath = (workoutId: number): string => `Workouts/${wholeNumber(workoutId)}.txt`

/** Path of a ride's file, which is plain text. */
export const rideFilePath = (rideId: string): string => `${rideFolder}/${plainName(rideId)}.txt`

/** Path of the file that holds the row of a ride until the database has it. */
export const rideStartPath = (rideId: string): string => `${rideFolder}/${plainName(rideId)}${rideStartEnding}`
export const rideStartEnding = '.start.json'

export const rideSvgPath = (rideId: string, aspectRatio: AspectRatio): string => `${imagePath(rideId, aspectRatio)}.svg`
export const ridePngPath = (rideId: string, aspectRatio: AspectRatio): string => `${imagePath(rideId, aspectRatio)}.png`

export const rideFolder = 'WorkoutRecords'

/** In the aspect ratio, "x" replaces ":", which Windows doesn't allow in names. */
const imagePath = (rideId: string, aspectRatio: AspectRatio) => `${rideFolder}/${plainName(rideId)}-${aspectRatio.replace(':', 'x')}`

function wholeNumber(workoutId: number): number {
  if (Number.isInteger(workoutId)) return workoutId
  throw new Error(`"${workoutId}" is no workout's id: those are whole numbers`)
}

function plainName(rideId: string): string {
  if (/^[\w-]+$/.test(rideId)) return rideId
  throw new Error(`"${rideId}" is no ride's id: those have letters, digits, "-" and "_" only`)
}
