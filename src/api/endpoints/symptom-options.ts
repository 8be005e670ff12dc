const off = 'Off The Bike'
const on = 'On The Bike'

/**
 * The symptoms that a member can choose after a ride, in the order of their ids. Stored answers refer to these ids, so never reorder the
 * list.
 */
const descriptions = [
  [off, 'Mind', ['Calm', 'Focused', 'Cheerful', 'Bored', 'Distracted', 'Irritable', 'Anxious', 'Stressed', 'Low']],
  [
    off,
    'Body',
    [
      'Rested',
      'Slept badly',
      'Tired',
      'Sore',
      'Stiff',
      'Headache',
      'Upset stomach',
      'Hungry',
      'Thirsty',
      'Cold coming on',
      'Ill',
      'Injured',
    ],
  ],
  [on, 'Legs Felt', ['Fresh', 'Strong', 'Normal', 'Heavy', 'Sore', 'Weak', 'Cramping']],
  [on, 'Perceived Exertion', ['Very easy', 'Easy', 'Moderate', 'Hard', 'Very hard', 'All I had']],
  [
    on,
    'Motivation',
    [
      'Eager to ride',
      'Ready to work',
      'Steady',
      'Slow to start',
      'Needed a push',
      'Wanted to stop',
      'Lost interest',
      'Rode from habit',
      'Wanted more',
      'Proud of it',
    ],
  ],
] as const

export const symptomOptions = descriptions
  .flatMap(([Category, Subcategory, texts]) => texts.map((Description) => ({ Category, Subcategory, Description })))
  .map((option, index) => ({ Id: index + 1, ...option, Flow: 1 }))
