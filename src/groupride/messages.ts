import { defineMessages } from '../members/locale/catalog'

export const messages = defineMessages({
  noSuchRoom: 'Group workout does not exist',
  updateRequired: 'An update is required to access this feature.',
  serverError: 'Server error: Could not join Group Workout',
  roomFull: 'Workout is Full.',
  joinFailed: 'Error: Could not join Group Workout',
  tooYoung: 'Sorry, you have to be of some sort of legal age for Group Workouts.',

  leaveWorkout: 'Leave Workout',
  testInProgress: 'Test in Progress',
  testInProgressText: "This Ramp Test has already started. You can spectate, but you won't be able to participate in this test.",
  okay: 'Okay',
})
