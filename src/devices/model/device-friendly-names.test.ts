/*
 * Checks the chosen names against a test database in the first two tests, and against services
 * whose calls reject in the last one. The devices are simulated: each is passed to
 * `onDeviceDiscovered`, some then report a maker, a model or a late name, and the tests read the
 * `name` that results.
 */
import { DateTime } from 'luxon'
import { expect, test, vi } from 'vitest'
import { DeviceDetailService } from '../../domain/devices/details'
import { DeviceNameService } from '../../domain/devices/names'
import { openTestContext } from '../../domain/test-context'
import { SensorType } from '../../enums/devices'
import { DeviceFriendlyNames } from './device-friendly-names'
import { DeviceViewModel } from './device-view-model'
import { behavior, found, logger, testDevice } from './test-device'

async function open() {
  const { db, members } = await openTestContext()
  const updated = DateTime.utc()
  // Maker 89 and model 7 are the ids that the first test makes its trainer report. The maker row
  // alone gives "Acme" plus the device's own name; with the details below, "Acme Flow" replaces
  // both.
  await db.antManufacturers.save({ id: 89, name: 'Acme', updated })
  await db.deviceDetails.save({
    id: 1,
    name: 'Acme Flow',
    sensorType: SensorType.Trainer,
    supportsAnt: true,
    antManufacturerId: 89,
    antModelId: 7,
    updated,
    supportsBluetooth: false,
    advertisingData: null,
    bestPracticesId: null,
    pairingHelpId: null,
  })
  const names = new DeviceFriendlyNames(db, new DeviceDetailService(db, logger), new DeviceNameService(db, members), logger)
  return { db, names }
}

test('a trainer is named after its maker and model once it reports them, but a name given by the rider stays', async () => {
  const { names } = await open()
  const first = found('111:17:5', { Name: 'Trainer' })
  const second = found('222:17:5', { Name: 'Trainer' })
  // The devices are named one after the other, so the first one takes the plain name and the
  // second gets the number.
  for (const device of [first, second]) await names.onDeviceDiscovered(device)
  expect({ firstName: first.name, secondName: second.name }).toEqual({ firstName: 'Trainer', secondName: 'Trainer #2' })
  first.antManufacturerIdChanged(89)
  await names.antIdentityUpdated(first)
  expect(first.name).toBe('Acme Trainer')
  first.antModelIdChanged(7)
  await names.antIdentityUpdated(first)
  expect(first.name).toBe('Acme Flow')
  await names.setUserSpecifiedDeviceName(first, 'Cellar')
  // A second object with the same id has nothing in common with `first` but that id, so it can get
  // "Cellar" only from the database.
  const again = found('111:17:5', { Name: 'Trainer' })
  await names.onDeviceDiscovered(again)
  await names.antIdentityUpdated(again)
  expect({ firstName: first.name, againName: again.name }).toEqual({ firstName: 'Cellar', againName: 'Cellar' })
})

test('a device that reports its name late gets it then, with a number if others have the same name', async () => {
  const { names } = await open()
  await names.onDeviceDiscovered(found('a', { Name: 'Strap' }))
  const { device, peripheral } = testDevice(behavior())
  peripheral.onReceivedAdvertisingData('', [])
  const shown = new DeviceViewModel(device)
  await names.onDeviceDiscovered(shown)
  // While the name equals the id, a `when` in `onDeviceDiscovered` waits for `originalName` to
  // change. The next advertisement sets it off.
  expect(shown.name).toBe(device.id)
  peripheral.onReceivedAdvertisingData('Strap', [])
  // Nobody awaits the lookup that the `when` starts, so the test has to poll. Device `a` already
  // holds "Strap", hence "#2".
  await vi.waitFor(() => expect(shown.name).toBe('Strap #2'))
})

test('without the database a device keeps its own name', async () => {
  // `onDeviceDiscovered` catches this rejection and logs it, so awaiting it below doesn't throw.
  const fail = () => Promise.reject(new Error('database is locked'))
  const names = new DeviceFriendlyNames(
    {} as any,
    { getAntDeviceDetail: fail },
    { isEnabled: true, get: fail, setUserSpecifiedName: fail },
    logger,
  )
  const device = found('a', { Name: 'Strap' })
  await names.onDeviceDiscovered(device)
  expect(device.name).toBe('Strap')
})
