import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { RecurrenceEditScope } from '../../../enums/calendar'
import { renderScene } from '../../kit/gallery/render-scene'
import { DoesNotRepeat } from './repeat.scenes'
import { RecurringEditConfirmation } from './scope'

test('A custom rule is set in the editor and described below the select; an invalid day keeps the editor open', async () => {
  await renderScene(DoesNotRepeat)
  const repeating = page.getByLabelText('Repeating')
  await userEvent.selectOptions(repeating, 'Daily')
  await expect.element(page.getByRole('radio', { name: 'Never' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(repeating).toHaveDisplayValue('Does Not Repeat')
  await userEvent.selectOptions(repeating, 'Custom')
  await userEvent.selectOptions(page.getByLabelText('Unit'), 'Week(s)')
  await userEvent.click(page.getByRole('button', { name: 'Thursday' }))
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Repeating Every' }), '3')
  await userEvent.click(page.getByRole('radio', { name: 'On Date' }))
  const confirm = page.getByRole('button', { name: 'Confirm' })
  await userEvent.click(confirm)
  await expect.element(page.getByText('End date must be after start date')).toBeVisible()
  await userEvent.click(page.getByRole('radio', { name: 'After' }))
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Times to Repeat' }), '6')
  await userEvent.click(confirm)
  await expect.element(page.getByText('Repeats every 3 weeks on Tu/Th 6 times')).toBeVisible()
  await expect.element(confirm).not.toBeInTheDocument()
})

test('When the member is asked how many days to change, the answer for a single day has the focus', async () => {
  const onSave = vi.fn()
  await renderScene(() => <RecurringEditConfirmation isModal onSave={onSave} />)
  await expect.element(page.getByRole('radiogroup', { name: 'Edit Repeating Event' })).toBeVisible()
  await expect.element(page.getByRole('radio', { name: 'This activity only' })).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}')
  await userEvent.click(page.getByRole('button', { name: 'Save' }))
  expect(onSave).toHaveBeenCalledExactlyOnceWith(RecurrenceEditScope.ThisAndFuture)
})
