/*
 * Follows one simulated device from its creation to its deletion, through the list and the form.
 * The manager is real, but its settings live in a variable, so the expectations can check what was
 * stored after each step.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { systemClock } from '../../../core/clock'
import { TaggedLogger } from '../../../core/logging/tagged-logger'
import { ready } from '../../../core/services'
import type { SimulatedDeviceConfig } from '../../../devices/model/simulated/config'
import { SimulatedDeviceManager } from '../../../devices/model/simulated/manager'
import { MemberRole } from '../../../enums/member'
import { MemberRoles } from '../../../members/member'
import { renderScene } from '../../kit/gallery/render-scene'
import { SimulatedDevicesPanel } from './simulated'
import { WithDevices } from './test-devices'

test('Devices can be added, edited while their switch is used, and deleted; each change is stored', async () => {
  await page.viewport(960, 640)
  let stored: SimulatedDeviceConfig[] = []
  // `value` reads the variable when it is called, so it returns what was last saved. `addOrUpdate`
  // ignores the key, which suits a store with a single setting.
  const settings = {
    loaded: true,
    value: () => stored as never,
    addOrUpdate: async (_: string, value: unknown) => void (stored = value as typeof stored),
  }
  const members = { memberId: 1, roles: new MemberRoles([MemberRole.SimulatedDevices]) }
  const manager = new SimulatedDeviceManager(members, settings, systemClock, new TaggedLogger('', { log() {} }))
  const screen = await renderScene(() => (
    <WithDevices services={[ready(manager, SimulatedDeviceManager)]} open={(panel) => void panel.openSidePanel(SimulatedDevicesPanel)} />
  ))
  // Without `exact`, a name would also match as part of a longer one.
  const press = (name: string) => screen.getByRole('button', { name, exact: true }).click()
  await press('UI Test Shortcuts')
  await press('Power')
  await screen.getByText('Power Meter').click()
  await screen.getByLabelText('Device Name').fill('Mine')
  // Switches the simulated device on in the list, while its settings are open beside the list.
  await screen.getByTestId('deviceToggleUnChecked').click({ force: true })
  // An emptied field is stored as 0. The name and the switched-on state must survive this edit,
  // although the switch was used outside the form.
  await screen.getByRole('spinbutton', { name: 'Power' }).fill('')
  expect(stored).toMatchObject([{ name: 'Mine', discovered: true, powerToReport: 0 }])
  await screen.getByLabelText('Sensor Type').selectOptions('Heart Rate')
  await expect.element(screen.getByLabelText('Heart rate', { exact: true })).toHaveValue(85)
  // The new type brings its own figures and drops the support for power, but leaves the device
  // switched on.
  expect(stored).toMatchObject([{ discovered: true, supportsPower: false, heartRateToReport: 85 }])
  await press('Delete Mine')
  expect(stored).toEqual([])
})
