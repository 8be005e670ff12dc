import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { RideOutcome } from '../../domain/rides/survey/ride-outcome'
import { renderScene } from '../kit/gallery/render-scene'
import { SurveyView } from './survey'
import { efforts, surveyOf } from './test-survey'

test('riders can answer by keyboard, and every page sets the focus', async () => {
  const survey = surveyOf(RideOutcome.Struggle, efforts)
  await renderScene(() => (
    <div style={{ height: 500 }}>
      <SurveyView survey={survey} />
    </div>
  ))
  const press = (keys: string) => userEvent.keyboard(keys)
  const submit = page.getByRole('button', { name: 'Submit' })
  await press('{Tab}{Enter}')
  await expect.element(page.getByRole('button', { name: 'Moderate' })).toHaveAttribute('aria-pressed', 'true')
  await expect.element(submit).toBeEnabled()
  await press('{Tab}{Tab}{Enter}')
  await expect.element(page.getByText('Nice job on pushing through!')).toBeVisible()
  await expect.element(submit).toBeDisabled()
  await page.getByRole('button', { name: 'Other' }).click()
  await expect.element(submit).toBeDisabled()
  await press('The fan')
  await page.getByRole('button', { name: 'Back to options' }).click()
  await expect.element(page.getByRole('button', { name: 'Other' })).toHaveFocus()
  await press('{Enter}')
  await expect.element(page.getByRole('textbox')).toHaveValue('The fan')
  await press(' stopped{Tab}{Tab}{Enter}')
  await expect.element(submit).toHaveAttribute('aria-busy', 'true')
  expect(survey.isBusy).toBe(true)
})

test("the second click of a double click doesn't select an answer on the next page", async () => {
  const survey = surveyOf(RideOutcome.Struggle, efforts, { canSkip: true })
  await renderScene(() => <SurveyView survey={survey} />)
  const clickAgain = async (name: string) => {
    await expect.element(page.getByRole('button', { name })).toBeVisible()
    page
      .getByRole('button', { name })
      .element()
      .dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }))
  }
  await page.getByRole('button', { name: 'Maximum Effort' }).click()
  await clickAgain('Fatigued')
  expect(survey.selected).toBeNull()
  await page.getByRole('button', { name: 'Back' }).click()
  await clickAgain('Skip')
  expect(survey.isBusy).toBe(false)
})
