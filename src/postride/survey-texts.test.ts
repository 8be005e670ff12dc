import { expect, test } from 'vitest'
import { RideOutcome } from '../domain/rides/survey/ride-outcome'
import { type SurveyPage, surveyHeadlines } from './survey-texts'

const { CutShortPass, Fail, OutsideWorkoutFail, Pass, Struggle } = RideOutcome
const alone = { isOutside: true, hasAssociatedWorkout: false }
const structured = { isOutside: true, hasAssociatedWorkout: true }

test.each<[string, SurveyPage]>([
  ['How did this effort feel?', { type: Pass, isChildSurvey: false }],
  ['How did this effort feel?', { type: Fail, isChildSurvey: false, isRpeSurvey: true }],
  ["Nice job on pushing through! What kept you from hitting all of this workout's power targets?", { type: Fail, isChildSurvey: false }],
  [
    'Nice job on pushing through! Help us understand the primary reason why today’s ride was challenging.',
    { type: OutsideWorkoutFail, isChildSurvey: false, pendingSurvey: alone },
  ],
  [
    "Nice job on pushing through! What kept you from hitting all of this workout's power targets?",
    { type: OutsideWorkoutFail, isChildSurvey: true, isRpeSurvey: false, pendingSurvey: { isOutside: true } },
  ],
  ['How did the structured part of this ride feel?', { type: Fail, isChildSurvey: false, pendingSurvey: structured }],
  ['How did this effort feel?', { type: Pass, isChildSurvey: false, pendingSurvey: { ...structured, isRace: true } }],
  [
    'How did this ride feel? Choose the option that describes how the work you completed felt overall.',
    { type: Fail, isChildSurvey: true },
  ],
  [
    'It looks like you ended today’s workout early. Please choose the option that best explains why you cut the workout short.',
    { type: CutShortPass, isChildSurvey: true },
  ],
  [
    'Nice job on pushing through! Help us understand the primary reason why today’s ride was challenging.',
    { type: Struggle, isChildSurvey: true, isRpeSurvey: false },
  ],
])('the headline "%s" belongs to the page %o', (texts, page) => {
  const { headline, subhead } = surveyHeadlines(page)
  expect([headline, subhead].filter(Boolean).join(' ')).toBe(texts)
})
