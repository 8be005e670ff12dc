import { observable } from 'mobx'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { MessageBus } from '../../../core/bus/message-bus'
import { fill, newContainer, ready } from '../../../core/services'
import { renderScene } from '../../kit/gallery/render-scene'
import { AppDataBackupState, AppDataBackupStep } from '../../shell/data-backup'
import { ModalService } from '../../shell/service-modal/modal-service'
import { ServicesContext } from '../../shell/use-view-model'
import { standIn } from '../devices/test-devices'
import { ClearAppDataProgress } from './clear-app-data'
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

test("the second click of a double click doesn't confirm that changes may be lost", async () => {
  const clear = vi.fn(async () => void (backup.mayLoseChanges = true))
  const backup = observable({
    state: AppDataBackupStep.None,
    mayLoseChanges: false,
    subscribe() {},
    unsubscribe() {},
    createAppDataZip: () => clear(),
  })
  const services = fill(newContainer(), [
    ready(new ModalService(new MessageBus(), 'main'), ModalService),
    standIn(AppDataBackupState, backup),
  ])
  const screen = await renderScene(() => (
    <ServicesContext value={services}>
      <ClearAppDataProgress />
    </ServicesContext>
  ))
  await screen.getByRole('button', { name: 'Clear App Data' }).click()
  const anyway = screen.getByRole('button', { name: 'Clear Anyway' })
  await expect.element(anyway).toBeEnabled()
  anyway.element().dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 }))
  expect(clear).toHaveBeenCalledOnce()
  await anyway.click()
  expect(clear).toHaveBeenCalledTimes(2)
})
