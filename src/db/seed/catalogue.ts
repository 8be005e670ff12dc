// The catalogue: workouts, plans and other database rows that every installation starts with, and that the web service offers to all
// members.
export { annotationColors, annotationTypes } from './annotations'
export { antManufacturers, deviceDetails, dynamicContents, trainers } from './devices'
export { planCategories, plans } from './plans'
export { progressions, workoutProfiles } from './progressions'
export { workoutLevels, workouts, workoutTexts } from './workouts'
