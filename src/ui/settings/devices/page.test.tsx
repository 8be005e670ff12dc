import { runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { MessageBus } from '../../../core/bus/message-bus'
import { MessageType } from '../../../core/bus/message-type'
import { ready } from '../../../core/services'
import { DeviceConnector } from '../../../devices/model/device-connector'
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { DeviceConnectionStatus as Status } from '../../../devices/states'
import { DesktopDeviceService } from '../../../devices/transports/service/device-service-client'
import { renderScene } from '../../kit/gallery/render-scene'
import { DevicesPage } from './page'
import { powerMeter, standIn, strap, trainer, WithDevices } from './test-devices'

async function open(devices: DeviceViewModel[], transports: { bluetooth?: boolean; ant?: boolean; others?: boolean } = {}) {
  const log: string[] = []
  const bus = new MessageBus()
  bus.subscribe(MessageType.TrackedAction, ({ value: { action } }) => void log.push(action))
  const services = [
    ready(bus, MessageBus),
    standIn(DeviceConnector, {
      userWantsDeviceConnected: async ({ name }) => void log.push(`connect ${name}`),
      userWantsDeviceDisconnected: async ({ name }) => void log.push(`disconnect ${name}`),
    }),
    standIn(DesktopDeviceService, {
      devicesPageOpened: async () => void log.push('opened'),
      devicesPageClosed: () => void log.push('closed'),
    }),
  ]
  const screen = await renderScene(() => (
    <WithDevices devices={devices} services={services} {...transports}>
      <DevicesPage />
    </WithDevices>
  ))
  return { screen, log }
}

test.each([
  [Status.Connecting, ['connect Strap']],
  [Status.Connected, []],
  [Status.Interrupted, []],
  [Status.Disconnecting, ['connect Strap']],
  [Status.Disconnected, ['connect Strap']],
])('A click on a card in state %s connects the device or opens its settings', async (state, calls) => {
  const { screen, log } = await open([strap('Strap', state)])
  await screen.getByTestId('deviceCard').getByText('Strap').click()
  await expect.poll(() => screen.getByRole('dialog', { name: 'Device Settings' }).elements().length).toBe(calls.length ? 0 : 1)
  await screen.unmount()
  expect(log).toEqual(['opened', ...calls, 'closed'])
})

test('A rider can pair a device, cancel, and open its settings by keyboard alone', async () => {
  const device = strap('Strap', Status.Disconnected)
  const { screen, log } = await open([device])
  const card = screen.getByTestId('deviceCard')
  const change = (state: Status) => runInAction(() => device.stateChanged(state))
  const press = async (name: string) => {
    ;(card.getByRole('button', { name }).element() as HTMLElement).focus()
    await userEvent.keyboard('{Enter}')
  }
  await press('Pair Device')
  change(Status.Connecting)
  await expect.element(card).toHaveFocus()
  await press('Cancel')
  expect(log).toEqual(['opened', 'connect Strap', 'PairDeviceClicked', 'disconnect Strap'])

  change(Status.Connected)
  await userEvent.keyboard('{Tab}')
  await expect.element(screen.getByRole('button', { name: 'Device Settings: Strap' })).toHaveFocus()
  await userEvent.keyboard(' ')
  await expect.element(screen.getByRole('dialog', { name: 'Device Settings' })).toBeInTheDocument()
})

test('Connected devices come first, then those that a ride needs most', async () => {
  const { screen } = await open([strap('Strap', Status.Disconnected), powerMeter(), trainer()], { ant: false })
  expect(
    screen
      .getByRole('heading', { level: 2 })
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(['Trainer 4711', 'Power Meter', 'Strap'])
  await expect.element(screen.getByRole('status').first()).toHaveTextContent('3 Devices Found')
  await expect.element(screen.getByTestId('bluetoothButton')).toBeEnabled()
  await expect.element(screen.getByTestId('antPlusButton')).toBeDisabled()
  await screen.getByTestId('bluetoothButton').click()
  await expect.element(screen.getByText('Bluetooth Connected')).toBeVisible()
})

test.each([
  [[], { ant: false }, 'Searching for Devices'],
  [[trainer()], { ant: false, bluetooth: false }, 'No Wireless Signal Detected'],
])('Without any device the page says why', async (devices, transports, headline) => {
  const { screen } = await open(devices, transports)
  await expect.element(screen.getByText(headline)).toBeVisible()
  expect(screen.getByTestId('deviceCard').elements()).toEqual([])
})

test('While Bluetooth and ANT+ are off, the page says so and still lists a trainer in the local network', async () => {
  const { screen } = await open([trainer()], { bluetooth: false, ant: false, others: true })
  await expect.element(screen.getByTestId('deviceCard')).toBeVisible()
  await expect.element(screen.getByText('Bluetooth Off')).toBeVisible()
})
