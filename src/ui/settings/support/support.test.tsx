import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { renderScene } from '../../kit/gallery/render-scene'
import { BeforeClearing, Clearing, NotCleared, Page } from './support.scenes'

test('Pages opened from the support page lead back to it, by keyboard alone', async () => {
  const screen = await renderScene(Page)
  const press = async (name: RegExp) => {
    const button = screen.getByRole('button', { name })
    await expect.element(button).toBeInTheDocument()
    ;(button.element() as HTMLElement).focus()
    await userEvent.keyboard('{Enter}')
  }
  for (const name of [/Device Troubleshooting/, /^Clear App Data/]) {
    await press(name)
    await press(/^Back$/)
    await expect.element(screen.getByRole('dialog', { name: 'Support' })).toBeInTheDocument()
  }
  const notes = screen.getByRole('dialog', { name: 'Release Notes' })
  for (const leave of [() => press(/Okay, Got It!/), () => userEvent.keyboard('{Escape}')]) {
    await press(/What's New/)
    await expect.element(notes).toHaveTextContent('December 31, 2026Version: 0.1.0.0')
    await leave()
    await expect.element(notes).not.toBeInTheDocument()
  }
})

test('Data is deleted only after a confirmation, which can be cancelled until then', async () => {
  const before = await renderScene(BeforeClearing)
  await before.getByTestId('clearAppData').click()
  await before.getByTestId('modalSecondaryButton').click()
  await expect.element(before.getByTestId('modalSecondaryButton')).not.toBeInTheDocument()
  await before.unmount()

  const during = await renderScene(Clearing)
  await expect.element(during.getByRole('status')).toHaveTextContent('Uploading data backup to GF for analysis: 42%')
  await expect.element(during.getByTestId('modalSecondaryButton')).toBeDisabled()
  await during.unmount()

  const failed = await renderScene(NotCleared)
  await expect.element(failed.getByRole('alert')).toHaveTextContent('nothing was cleared')
  await expect.element(failed.getByRole('button', { name: 'Clear Anyway' })).toBeEnabled()
})
