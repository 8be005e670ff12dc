import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { DesktopLinkProvider } from '../../../../api/links'
import { deviceDetails } from '../../../../db/seed/devices'
import type { DeviceDetailRow } from '../../../../db/tables/devices'
import { DomainDbContext } from '../../../../domain/context'
import { DeviceDetailService } from '../../../../domain/devices/details'
import { renderScene } from '../../../kit/gallery/render-scene'
import { standIn, WithDevices } from '../test-devices'
import { DeviceHelpCategoriesPage } from './pages'

/** Gives each test the application's smallest window. */
beforeEach(() => page.viewport(960, 640))

/** Opens the help about devices, which knows only the given ones. Each help text contains its own id. */
async function open(devices: readonly DeviceDetailRow[]) {
  const texts = { get: async (id: number) => ({ content: id === 6 ? '' : `<p>Text ${id}</p>` }) }
  const services = [
    standIn(DeviceDetailService, { devicesBySensor: async (sensorType) => devices.filter((one) => one.sensorType === sensorType) }),
    standIn(DomainDbContext, { dynamicContents: texts as unknown as DomainDbContext['dynamicContents'] }),
    standIn(DesktopLinkProvider, { requestUrl: () => 'https://support.glimmerfenn.example/' }),
  ]
  const screen = await renderScene(() => (
    <WithDevices services={services} open={(panel) => void panel.openSidePanel(DeviceHelpCategoriesPage, {}, { size: 'large' })} />
  ))
  const press = (name: string) => screen.getByRole('button', { name, exact: true }).click()
  const names = () =>
    screen
      .getByTestId('deviceHelpDeviceLink')
      .elements()
      .map(({ textContent }) => textContent)
  return { screen, press, names }
}

test('A member finds the help for their trainer by a part of its name, and gets back', async () => {
  const others = ['Roller (2.0', ''].map((name, at) => ({ ...deviceDetails[7]!, id: 99 + at, name }))
  const { screen, press, names } = await open([...deviceDetails, ...others])
  await press('Smart Trainers')
  await expect.poll(names).toEqual(['Elite Direto', 'Roller (2.0', 'Tacx Flux', 'Tacx Neo', 'Tacx Neo 2', 'Wahoo KICKR'])
  const found = []
  for (const text of ['NEO', '(2.', '.*']) {
    await screen.getByLabelText('Search').fill(text)
    found.push(names())
  }
  expect(found).toEqual([['Tacx Neo', 'Tacx Neo 2'], ['Roller (2.0'], []])
  await press('General Pairing Help')
  await expect.element(screen.getByText('Text 5')).toBeVisible()
  await press('Back')
  await press('Back')
  await press('Wattloom')
  await expect.element(screen.getByText('Text 9')).toBeVisible()
  await press('Back')
  await expect.element(screen.getByText('Select Device Type')).toBeVisible()
})

test.each<[string, Partial<DeviceDetailRow>]>([
  ['has no text', { pairingHelpId: null }],
  ['has an empty text', { pairingHelpId: 6 }],
])('A device that %s says so, and a type without a general entry offers no general help', async (_, changes) => {
  const { screen, press } = await open([{ ...deviceDetails[7]!, ...changes }])
  await press('Smart Trainers')
  await expect.element(screen.getByRole('button', { name: 'Wahoo KICKR' })).toBeVisible()
  expect(screen.getByTestId('deviceHelpGeneralButton').elements()).toEqual([])
  await press('Wahoo KICKR')
  await expect.element(screen.getByText('Could not find content.')).toBeVisible()
})
