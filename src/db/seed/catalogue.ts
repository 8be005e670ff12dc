// What every installation starts with, and what the web service offers to all members. Rows are those of the tables' shapes.
export { annotationColors, annotationTypes } from './annotations'
export { antManufacturers, deviceDetails, dynamicContents, trainers } from './devices'
export { planCategories, plans } from './plans'
export { progressions, workoutProfiles } from './progressions'
export { workoutLevels, workouts, workoutTexts } from './workouts'
