import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  checking: 'Checking if this is the best workout for you today...',
  found: "We've found a better workout!",

  muchBetter: "You're significantly more likely to be successful with {idealWorkoutName}",
  lessLikelyToFail: "You're {percentImprovement}% less likely to fail {idealWorkoutName} compared to {originalWorkoutName}.",
  moreLikelyToSucceed: "You're {percentImprovement}% more likely to be successful with {idealWorkoutName}.",
  bitBetter: '{originalWorkoutName} is a pretty good workout for you, but {idealWorkoutName} is a bit better.',
  great: 'This workout looks great!',
  wrongFtp: 'Your FTP looks incorrect or out of date.',
  trouble: 'Our AI ran into some unexpected trouble finding you a better workout.',

  tooHard: 'Our AI predicts this workout could negatively impact your long-term FTP growth due to its difficulty.',
  higherGains: 'Our AI predicts higher long-term FTP gains with this workout change.',
  optimal: "Based on our AI's analysis, this is the optimal workout for you today. Enjoy your workout!",
  takeRampTest: 'Help our AI find you the right workouts by completing a Ramp Test to update your FTP.',
  continueAsPlanned: 'Click continue to begin your previously planned workout.',

  predictedFailure: 'Predicted Failure:',
  recommended: 'Recommended',
  aiRecommended: 'AI Recommended',
  duration: 'Duration',
  tss: 'TSS',
  intensityFactor: 'IF',
  continue: 'Continue',
  keepWorkout: 'Keep Workout',
  changeWorkout: 'Change Workout',
  changing: 'Changing workout to {idealWorkoutName}',
  changed: 'Your workout has been changed to {idealWorkoutName}',
  learnMore: 'Learn More About GlimmerFenn AI',
})
