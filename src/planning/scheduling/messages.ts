import { PlanKind } from '../../enums/planning'
import { defineMessages } from '../../members/locale/catalog'

export const saved = defineMessages({
  created: 'Workout Successfully Created',
  updated: 'Workout Successfully Updated',
  deleted: 'Workout Deleted from Calendar',
  restDeleted: 'Rest Day Deleted from Calendar',
  annotationCreated: 'Annotation Successfully Created',
  annotationUpdated: 'Annotation Successfully Updated',
  annotationDeleted: 'Annotation Deleted from Calendar',
  tipsDeleted: 'Plan Week Tips Successfully Deleted',
  done: 'Done!',
})

export const failed = defineMessages({
  save: 'An error occurred while adding/updating an activity',
  delete: 'An error occurred while deleting an activity from your calendar',
  addAnnotation: 'An error occurred while adding an annotation to your calendar',
  updateAnnotation: 'An error occurred while updating an annotation on your calendar',
  deleteAnnotation: 'An error occurred while deleting an annotation from your calendar',
  deleteTips: 'An error occurred while deleting plan week tips',
  addPlan: 'An error occurred while adding a plan to your calendar',
  series: 'An error occurred while trying to add or update a calendar recurrence',
  split: 'An error occurred while trying to update a calendar recurrence',
  changedMeanwhile: 'This workout has changed in the meantime. Your calendar will be updated.',
  endsTooEarly: 'End date must be after start date',
  nextWorkout: 'Something went wrong updating workout status',
  other: 'Something went wrong',
})

export const planDeleted = defineMessages({
  [PlanKind.Plan]: 'Training Plan Successfully Deleted',
  [PlanKind.CustomPlan]: 'Training Plan Successfully Deleted',
  [PlanKind.StageEvent]: 'Stage Event Successfully Deleted',
  [PlanKind.TriathlonEvent]: 'Triathlon Successfully Deleted',
})

export const planNotDeleted = defineMessages({
  [PlanKind.Plan]: 'An error occurred while deleting plan from your calendar',
  [PlanKind.CustomPlan]: 'An error occurred while deleting plan from your calendar',
  [PlanKind.StageEvent]: 'An error occurred while deleting the Stage event from your calendar',
  [PlanKind.TriathlonEvent]: 'An error occurred while deleting the triathlon from your calendar',
})
