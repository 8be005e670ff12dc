import { defineMessages } from '../../../../members/locale/catalog'

export const messages = defineMessages({
  duration: 'Duration',
  planned: 'Planned:',
  day: 'Day',
  year: 'Year',
  workingSets: 'Working Sets',
  determineWorkingSets: 'How to Determine Working Sets',
  aboutWorkingSets:
    'Working sets refer to the number of sets other than warmup. Sets should be challenging, with one or two reps left in reserve.',
  dropSets: '<0>Drop Sets:</0> count as a single working set',
  supersets: '<0>Supersets:</0> count each exercise as a working set',
  upperBody: 'Upper Body',
  lowerBody: 'Lower Body',
  fullBody: 'Full Body',
  core: 'Core',
  setNumber: 'Set the number of working sets for this workout. GlimmerFenn uses this workout data to adjust your future training.',
  learnMore: 'Learn more',
  learnMoreAboutSets: 'Learn more about how strength sets work with GlimmerFenn',
  invalidSets: 'Please enter sets between 0 and 100.',
  totalWorkingSets: 'Total Working Sets',
  learnToCategorize: '<0>Learn more</0> about how to categorize your workout.',
  categorizeArticle: 'Support article about how to categorize your workout',
})
