// Where workouts and rides lie, relative to the data directory. Ids of the web service become names of files here, so they
// are checked first: no id may lead to a file elsewhere.

/** Of the pictures of rides, as width to height. */
export enum AspectRatio {
  Normal = '3:2',
  WideScreen = '21:9',
}

/** Encrypted. */
export const workoutFilePath = (workoutId: number): string => `Workouts/${wholeNumber(workoutId)}.txt`

/** Plain text. */
export const rideFilePath = (rideId: string): string => `${rideFolder}/${plainName(rideId)}.txt`

/** Holds the row of a ride that the database doesn't have yet. */
export const rideStartPath = (rideId: string): string => `${rideFolder}/${plainName(rideId)}${rideStartEnding}`
export const rideStartEnding = '.start.json'

export const rideSvgPath = (rideId: string, aspectRatio: AspectRatio): string => `${imagePath(rideId, aspectRatio)}.svg`
export const ridePngPath = (rideId: string, aspectRatio: AspectRatio): string => `${imagePath(rideId, aspectRatio)}.png`

export const rideFolder = 'WorkoutRecords'

/** Windows allows no ":" in a name. */
const imagePath = (rideId: string, aspectRatio: AspectRatio) => `${rideFolder}/${plainName(rideId)}-${aspectRatio.replace(':', 'x')}`

function wholeNumber(workoutId: number): number {
  if (Number.isInteger(workoutId)) return workoutId
  throw new Error(`"${workoutId}" is no workout's id: those are whole numbers`)
}

function plainName(rideId: string): string {
  if (/^[\w-]+$/.test(rideId)) return rideId
  throw new Error(`"${rideId}" is no ride's id: those have letters, digits, "-" and "_" only`)
}
