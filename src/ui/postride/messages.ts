import { defineMessages } from '../../members/locale/catalog'

/** Of the summary, by what became of the member's levels. */
export const levelChangeHeadings = defineMessages({
  increase: 'Your Rider Levels Increased!',
  none: 'Your Rider Levels Are Up-to-Date',
  decrease: "We've updated your Rider Levels to optimize your training",
})

export const messages = defineMessages({
  // Overlay
  analyzing: 'Analyzing Workout...',
  workoutCompleted: 'Workout Completed!',
  close: 'Close',

  // Summary
  primaryZone: 'Primary Workout Zone',
  next: 'Next',

  // "Workout Complete!"
  workoutComplete: 'Workout Complete!',
  continue: 'Continue',
})
