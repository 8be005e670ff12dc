import { expect, test } from 'vitest'
import { previewSurvey } from './survey-preview'
import { survey } from './test-flow'

test('a ride that was classified before the application started gets the survey options of the web service in its preview', async () => {
  const [, moderate, hard] = survey.surveyElementStubs
  const options = { getOptions: async () => [hard] as never }
  const texts = async (stubs: () => Promise<typeof survey.surveyElementStubs | null>) =>
    (await previewSurvey({ getSurveyElementStubsForWorkout: stubs }, options, 'ride', { log() {} })).surveyElementStubs.map(
      ({ text }) => text,
    )
  expect(await texts(async () => [moderate!])).toEqual(['Moderate'])
  expect(await texts(async () => null)).toEqual(['Hard'])
  expect(await texts(() => Promise.reject(new Error('offline')))).toEqual(['Hard'])
})
