import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { renderScene } from '../../kit/gallery/render-scene'
import type { NavigationStore } from '../../kit/side-panel/navigation-store'
import { helpTexts, wattloomForm } from './test-catalogue'
import { speedSensor, WithDevices } from './test-devices'
import { WattloomScreen } from './wattloom'

/** Gives each test the application's smallest window. */
beforeEach(() => page.viewport(960, 640))

async function open(trainerId: number, devices = [speedSensor()]) {
  const save = vi.fn(async () => {})
  const services = [...helpTexts, wattloomForm(trainerId, save)]
  let panel!: NavigationStore
  const show = (store: NavigationStore) => {
    panel = store
    void panel.openSidePanel(WattloomScreen, {}, { size: 'medium' })
  }
  const screen = await renderScene(() => <WithDevices devices={devices} services={services} open={show} />)
  return { screen, save, toggle: screen.getByRole('switch'), panel: () => panel }
}

test('A rider chooses their trainer and its resistance, and can turn the calculation off at once', async () => {
  const { screen, save } = await open(0)
  const button = screen.getByRole('button', { name: 'Save' })
  const row = screen.getByText('Enable Wattloom™', { exact: true })
  await row.click()
  await screen.getByLabelText('Trainer Manufacturer').selectOptions('Magnetic Trainers')
  await screen.getByLabelText('Trainer Model').selectOptions('Magnetic Trainer with Lever')
  await expect.element(button).toBeDisabled()
  await screen.getByLabelText('Resistance').selectOptions('High')
  await button.click()
  await expect.element(screen.getByText('Saved')).toBeVisible()
  await expect.element(button).toBeDisabled()
  await row.click()
  await expect.poll(() => save.mock.calls.length).toBe(2)
})

test('Unsaved choices are discarded when the panel closes', async () => {
  const { screen, save, toggle, panel } = await open(2)
  await expect.element(screen.getByLabelText('Trainer Model')).toHaveDisplayValue('Fluid Trainer')
  await screen.getByLabelText('Trainer Model').selectOptions('Fluid Trainer with Heavy Flywheel')
  panel().closeSidePanel()
  await expect.element(toggle).not.toBeInTheDocument()
  void panel().openSidePanel(WattloomScreen, {}, { size: 'medium' })
  await expect.element(screen.getByLabelText('Trainer Model')).toHaveDisplayValue('Fluid Trainer')
  expect(save).not.toHaveBeenCalled()
})

test('Without a speed sensor nothing can be chosen', async () => {
  const { screen, toggle } = await open(8, [])
  await expect.element(screen.getByRole('alert')).toHaveTextContent('Speed sensor required.')
  await expect.element(toggle).toBeDisabled()
  expect(screen.getByRole('combobox').elements()).toEqual([])
})
