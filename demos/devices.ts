// Runs the application's device code in a terminal, without windows. Lists devices, shows what the connected ones measure, and takes
// commands. `npm run demo:devices -- V2` names one of several ways in which the application can reach devices. With `dongle` it behaves as
// on an old Windows version, which reaches Bluetooth devices only through a dongle.
import { createInterface } from 'node:readline'
import { autorun } from 'mobx'
import { normalizeBleUuid } from '../src/devices/protocols/gatt/uuid'
import { DeviceConnectionStatus } from '../src/devices/states'
import { DeviceLayer } from '../src/devices/transports/layer'
import { startDeviceLayer } from './shared/device-layer'
import { startSimulatedRadios } from './shared/radios'
import { Steering } from './shared/steering'

const usage = `Commands:
  connect 1                    connects the first device of the list
  write 1 2ad9 05 c8 00        writes bytes to a characteristic, named by four digits or its full UUID;
                               NativeSession needs the service, too: 1826/2ad9
  erg 200                      has trainers hold so many watts, and less while the rider has stopped
  resistance 0.5               from 0 to 1
  level 3                      from 0 to 9
  tilt 5                       in percent, of trainers that can be raised
  calibrate                    calibrates all devices that can be
  quit`

const [named = DeviceLayer.V2, ...more] = process.argv.slice(2)
const wanted = named === 'dongle' ? DeviceLayer.V2 : named
if (!(wanted in DeviceLayer) || more.length > 0) {
  console.error(`Say which layer: npm run demo:devices -- ${Object.keys(DeviceLayer).join(' | ')} | dongle`)
  process.exit(2)
}
await startSimulatedRadios()

const layer = startDeviceLayer(wanted as DeviceLayer, named === 'dongle' ? { platform: 'win32', release: '6.1.7601' } : {})
const { registry, service, loggers } = layer

console.log(`Layer ${layer.name}\n${usage}`)
layer.search()
let shown = ''
autorun(() => {
  const list = registry.discoveredDevices.map(({ name, state }, i) => `${i + 1}  ${name}: ${DeviceConnectionStatus[state]}`).join('\n')
  if (list !== shown) console.log(`\n${list || 'No devices'}`)
  shown = list
})

const steering = new Steering(registry, service, loggers)
setInterval(() => {
  const values = steering.describe()
  if (values) console.log(values)
}, 1000)

for await (const line of createInterface(process.stdin)) {
  const [command = '', number, ...rest] = line.trim().split(/\s+/)
  if (command === 'quit') break
  const device = registry.discoveredDevices[Number(number) - 1]
  try {
    if (command === 'connect' && device) await service.connectDevice(device.id)
    else if (command === 'write' && device) await write(device.id, rest)
    else if (!steering.obey(command, Number(number))) console.log(usage)
  } catch (error) {
    console.log((error as Error).message)
  }
}
await layer.stop()
process.exit()

async function write(id: string, [name = '', ...digits]: string[]) {
  const peripheral = service.findDeviceByNativeID(id)?.ble
  if (!peripheral) throw new Error('This device takes no bytes')
  const [characteristic = '', gattService = ''] = name.split('/').reverse().map(normalizeBleUuid)
  const bytes = digits.map((digit) => Number.parseInt(digit, 16))
  await peripheral.writeCharacteristicWithResponse(gattService, characteristic, Uint8Array.from(bytes))
  console.log('written')
}
