// npm run simulator shows what the simulated devices measure, and each command that they get. npm run simulator -- WORDS controls them.
// WORDS are: stop, pedal, refuse, mute, obey, on NAME, off NAME
import { runOn } from '../companions'
import { type DeviceState, Simulator, simulatorPort } from '../devices/link'
import { startSimulation } from '../devices/server'

const words = process.argv.slice(2)
if (words.length > 0) await change()
else await show()

async function change() {
  const simulator = new Simulator()
  try {
    await new Promise((resolve, reject) => {
      simulator.once('up', () => resolve(undefined))
      simulator.once('down', () => reject(new Error(`No simulated devices run on port ${simulatorPort()}. "npm start" starts them.`)))
    })
    console.log(await simulator.call('tell', words))
  } catch (error) {
    console.error((error as Error).message)
    process.exitCode = 1
  }
  simulator.close()
}

async function show() {
  // Starts the simulated devices in this program, unless `npm start` already runs them.
  await runOn(simulatorPort(), () => startSimulation(simulatorPort())).then(
    () => console.log('The devices run as long as this program does.'),
    (error) => {
      if (error.code !== 'EADDRINUSE') throw error
    },
  )
  let shown = ''
  /** On a terminal, the devices' current values stay in the last line, below the list of commands that the devices got. */
  const print = (values: string, command = '') => {
    if (!process.stdout.isTTY) {
      if (command || values !== shown) console.log(command || values)
    } else console.log(`${shown && `\x1b[${shown.split('\n').length}F\x1b[J`}${command && `${command}\n`}${values}`)
    shown = values
  }
  const simulator = new Simulator()
  simulator.on('up', () => void simulator.call('hear', ['devices', 'command']).catch(() => {}))
  simulator.on('down', () => print('The devices have ended. Waiting for others…'))
  simulator.on('devices', (devices) => print(devices.map(describe).join('\n') || 'All devices are off'))
  simulator.on('command', ({ time, device, text }) => print(shown, `${new Date(time).toLocaleTimeString('en-GB')} ${device}: ${text}`))
}

function describe({ name, power, cadence, speed, heartRate, battery }: DeviceState) {
  const values = [
    [power, 0, 'W'],
    [cadence, 0, 'rpm'],
    [speed, 1, 'km/h'],
    [heartRate, 0, 'bpm'],
    [battery && battery * 100, 0, '% battery'],
  ] as const
  return [name.padEnd(16), ...values.map(([value, digits, unit]) => value !== undefined && `${value.toFixed(digits)} ${unit}`.padEnd(11))]
    .filter(Boolean)
    .join(' ')
    .trimEnd()
}
