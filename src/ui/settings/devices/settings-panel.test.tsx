import { runInAction } from 'mobx'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { MessageBus } from '../../../core/bus/message-bus'
import { MessageType } from '../../../core/bus/message-type'
import { ready } from '../../../core/services'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { RideSensorData } from '../../../devices/model/ride-sensor-data'
import { found } from '../../../devices/model/test-record'
import { DeviceConnectionStatus as Status } from '../../../devices/states'
import { PowerMatchMode } from '../../../enums/devices'
import { Locale } from '../../../enums/member'
import { i18n } from '../../../members/locale/catalog'
import { enterValue } from '../../kit/gallery/enter-value'
import { renderScene } from '../../kit/gallery/render-scene'
import { DeviceSettingsPanel } from './settings-panel'
import { powerMeter, standIn, trainer, WithDevices } from './test-devices'

/**
 * Read while the module loads, before `beforeEach` first changes the viewport, so that `afterEach`
 * can restore the size the window had.
 */
const { innerWidth: usualWidth, innerHeight: usualHeight } = window
/** Gives each test the application's smallest window. */
beforeEach(() => page.viewport(960, 640))
afterEach(() => page.viewport(usualWidth, usualHeight))

/**
 * A power meter counts as connected unless a test says otherwise, because the panel offers power
 * match only then.
 */
async function open(device: DeviceViewModel, { hasPowerMeterConnected = true } = {}) {
  const actions: unknown[] = []
  const bus = new MessageBus()
  // Subscribes before the panel renders, so that no action is missed. An action without a value is
  // kept as its bare name, one with a value as a pair of name and value.
  bus.subscribe(
    MessageType.TrackedAction,
    ({ value: { action, value } }) => void actions.push(value === undefined ? action : [action, value]),
  )
  const services = [ready(bus, MessageBus), standIn(RideSensorData, { hasPowerMeterConnected })]
  const screen = await renderScene(() => (
    <WithDevices services={services} open={(panel) => void panel.openSidePanel(DeviceSettingsPanel, { device }, { size: 'large' })} />
  ))
  // Reads the page anew on each call, so it can be used before and after a click. A checked radio
  // gets a star: `*Erg` is selected, `Resistance` isn't.
  const radios = () =>
    screen
      .getByRole('radio')
      .elements()
      .map((radio) => `${(radio as HTMLInputElement).checked ? '*' : ''}${radio.ariaLabel}`)
  return { screen, actions, radios }
}

test('The trainer gets the mode and the strength that the rider picks', async () => {
  const { screen, radios } = await open(trainer(), { hasPowerMeterConnected: false })
  // Without a power meter the radios of power match are missing, which leaves just the three
  // modes.
  expect(radios()).toEqual(['*Erg', 'Resistance', 'Standard'])
  await screen.getByRole('radio', { name: 'Resistance' }).click()
  const resistance = screen.getByRole('slider', { name: 'Resistance Level' })
  await expect.element(resistance).toHaveAttribute('aria-valuetext', '30%')
  // The slider works in fractions, while its text shows percent: 0.57 appears as 57%.
  await resistance.fill('0.57')
  await expect.element(screen.getByText('57%')).toBeVisible()
  await screen.getByRole('radio', { name: 'Standard' }).click()
  await expect.element(screen.getByRole('slider', { name: 'Standard Level' })).toHaveAttribute('aria-valuetext', '3 / 9')
  expect(radios()).toEqual(['Erg', 'Resistance', '*Standard'])
})

test('A trainer without modes shows neither modes nor power match', async () => {
  const device = found('Roller', { SupportedModes: [] })
  // Power match is set and a power meter is connected, so the empty list of modes is the only
  // reason left to hide the section.
  device.powerMatchChanged(PowerMatchMode.AutoV2)
  const { screen, radios } = await open(device)
  // Waits for the footer first. Otherwise the empty list of radios could simply come from a panel
  // that hasn't rendered yet.
  await expect.element(screen.getByRole('button', { name: 'Forget Device' })).toBeVisible()
  expect(radios()).toEqual([])
})

test('Only whole watts within the limits are accepted as offset for power match', async () => {
  const device = trainer()
  // The offset starts at 5, which differs from the first accepted entry, so -100 shows up as a
  // real change.
  device.powerMatchChanged(PowerMatchMode.Disable, 5)
  const { screen, actions } = await open(device)
  await screen.getByRole('radio', { name: 'Manual' }).click()
  const field = screen.getByLabelText('Offset')
  const outcomes = []
  for (const text of ['-100', '200', '-101', '201', '20.5', '', '007', '3.0']) {
    await field.fill(text)
    await userEvent.tab()
    outcomes.push([device.powerMatchOffset, screen.getByRole('alert').elements().length])
  }
  // Pairs of the device's offset and the number of alerts after each entry. A rejected text leaves
  // the last accepted offset, 200, and shows one alert. `007` is read as 7 and `3.0` as 3, as both
  // are whole numbers.
  expect(outcomes).toEqual([[-100, 0], [200, 0], [200, 1], [200, 1], [200, 1], [200, 1], [7, 0], [3, 0]]) // biome-ignore format: a table
  await expect.element(field).toHaveValue(3)
  // Changing the mode keeps the offset of 3. The log holds a single action, so neither choosing
  // `Manual` nor the entries above added one.
  await screen.getByRole('radio', { name: 'New' }).click()
  expect({ powerMatch: device.powerMatch, powerMatchOffset: device.powerMatchOffset, actions }).toEqual({
    powerMatch: PowerMatchMode.AutoV2,
    powerMatchOffset: 3,
    actions: ['NewPowerMatchSelected'],
  })
})

test('A dragged sensitivity applies at once, and is logged once', async () => {
  const device = trainer()
  device.powerMatchChanged(PowerMatchMode.AutoV2)
  const { screen, actions } = await open(device)
  await screen.getByRole('button', { name: 'Show Advanced Settings' }).click()
  const slider = screen.getByRole('slider', { name: 'Sensitivity' }).element()
  // Three quick changes stand for one drag. The device has the last value right away, while the
  // log is polled because its entry may come later, with 0.8 only.
  for (const value of ['0.6', '0.7', '0.8']) enterValue(slider, value)
  expect(device.powerMatchAutoV2Responsiveness).toBe(0.8)
  await expect.poll(() => actions).toEqual([['PowerMatchResponsivenessChanged', { responsiveness: 0.8 }]])
})

test('The sensitivity has its German name on one line', async () => {
  const device = trainer()
  device.powerMatchChanged(PowerMatchMode.AutoV2)
  const { screen } = await open(device)
  await screen.getByRole('button', { name: 'Show Advanced Settings' }).click()
  i18n.activate(Locale.German)
  try {
    const name = screen.getByText('Empfindlichkeit', { exact: true })
    await expect.element(name).toBeVisible()
    // The short number `0,50` takes one line, so an equal height proves that the name hasn't
    // wrapped.
    expect(name.element().clientHeight).toBe(screen.getByText('0,50').element().clientHeight)
  } finally {
    // The language is shared by the whole module graph, so it is reset even when an expectation
    // fails. Later tests look for English names.
    i18n.activate(Locale.English)
  }
})

test('A power meter can be renamed, set to cadence only, and forgotten', async () => {
  const device = powerMeter()
  const { screen, actions } = await open(device)
  await screen.getByText('Use Cadence Only').click()
  expect(device.useCadenceOnly).toBe(true)
  await screen.getByRole('button', { name: 'Edit' }).click()
  await screen.getByLabelText('Device Name').fill('Left crank')
  await userEvent.keyboard('{Enter}')
  await expect.element(screen.getByRole('heading', { name: 'Left crank' })).toBeVisible()
  await expect.element(screen.getByLabelText('Device Name')).not.toBeInTheDocument()

  // Forgetting has to work for a device whose connection is interrupted, too. The test then waits
  // for the panel to close without closing it itself.
  runInAction(() => device.stateChanged(Status.Interrupted))
  await screen.getByRole('button', { name: 'Forget Device' }).click()
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
  expect({ deviceState: device.state, actions }).toEqual({ deviceState: Status.Disconnected, actions: ['ForgetDeviceClicked'] })
})
