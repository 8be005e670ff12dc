/*
 * Runs a WebSocket server on this machine that passes an application's JSON commands to one shared
 * DecodedDevices object, and turns that object's events into messages for the application. A
 * command goes through `obey` to a handler in `commands`, and a failure comes back to its sender
 * alone, as a log message. Events go through `tell` to the sessions that have sent the activating
 * command; until then, a client gets only direct answers. The set `cadenceOnly` is shared by all
 * clients, just like the devices.
 */
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import { DecodedDevices, type TrainerMode } from '../devices/decoded-devices'
import type { Adapters } from '../devices/link'
import { calibration, connection, discovered, identity, log, lost, type Message, values } from './protocol'

export interface RunningDeviceService {
  readonly port: number
  close(): Promise<void>
}

interface Command {
  commandType: string
  DeviceId?: string
  [field: string]: unknown
}

/** Starts a service that does all radio work for an application, and offers it the simulated devices. */
export async function startDeviceService(simulatorPort?: number, radios?: Adapters): Promise<RunningDeviceService> {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  // Port 0 lets the system choose a free port, so `server.address()` below has the real number
  // only after this event. If the server can't listen, `once` rejects, and so does this function.
  await once(server, 'listening')
  const devices = new DecodedDevices(simulatorPort, radios)
  /** Network connections of the applications that have asked this service for devices. */
  const sessions = new Set<WebSocket>()
  // Ids of devices whose readings are passed to `values` with a true second argument. An id stays
  // here when its device disconnects, until a command with a false `UseCadenceOnly` removes it.
  const cadenceOnly = new Set<string>()
  const tell = (...messages: Message[]) => {
    for (const session of sessions) send(session, messages)
  }

  const availability = (): Message => ({
    Type: 'Device_NetworkAvailability',
    AntAvailable: devices.radios.stick,
    BluetoothAvailable: devices.radios.bluetooth,
  })
  devices.on('radios', () => tell(availability()))
  devices.on('found', (device) => tell(discovered(device)))
  devices.on('lost', (device) => tell(lost(device)))
  devices.on('calibration', (device) => tell(...calibration(device)))
  devices.on('connection', (device) => tell(connection(device), ...(device.connection === 'connected' ? identity(device) : [])))
  devices.on('read', (device) => {
    if (device.connection === 'connected') tell(...values(device, cadenceOnly.has(device.id)))
  })

  const announce = (session: WebSocket) => send(session, [availability(), ...[...devices.inRange].map(discovered)])
  // Handlers must return the promise of what they start: `obey` awaits it, and can report a later
  // failure only that way.
  const commands: Record<string, (command: Command, id: string, session: WebSocket) => unknown> = {
    'Session.ActivateDeviceSessionCommand'(_command, _id, session) {
      sessions.add(session)
      announce(session)
    },
    'DeviceService.OpenedDevicesPage': (_command, _id, session) => announce(session),
    'DeviceService.ConnectDevice': (_command, id) => devices.connect(id),
    'DeviceService.DisconnectDevice': (_command, id) => devices.disconnect(id),
    'DeviceService.SetDeviceTrainerMode': ({ TrainerMode }, id) => steer(devices, id, TrainerMode as Record<string, unknown>),
    'DeviceService.SetTiltPercentage': ({ TiltPercentage }, id) => devices.tell(id, `slope ${TiltPercentage} %`),
    'DeviceService.SetUseCadenceOnly': ({ UseCadenceOnly }, id) => (UseCadenceOnly ? cadenceOnly.add(id) : cadenceOnly.delete(id)),
    'DeviceService.Calibrate': (_command, id) => devices.calibrate(id),
    'DeviceService.CancelCalibration': (_command, id) => devices.cancelCalibration(id),
    'DeviceService.SetRiderWeight': ({ WeightKg }, id) => devices.tell(id, `rider ${WeightKg} kg`),
    'DeviceService.SetWheelCircumference'({ WheelCircumference }, id) {
      devices.setWheelCircumference(Number(WheelCircumference), id)
      return devices.tell(id, `wheel ${WheelCircumference} mm`)
    },
    'CrashReporting.SetRaygunCustomAttributes'() {},
  }

  // Callers don't wait for this function, so it has to catch the errors of a command itself. It
  // also means that a second command can begin while the first is still running.
  async function obey(session: WebSocket, text: string) {
    try {
      const command: Command = JSON.parse(text)
      const { commandType, DeviceId = '' } = command
      // Looks only at the table's own keys, as a name such as "toString" would otherwise find an
      // inherited function.
      if (!Object.hasOwn(commands, commandType)) throw new Error('there is no such command')
      await commands[commandType]!(command, DeviceId, session)
    } catch (error) {
      send(session, [log(`${text} failed: ${(error as Error).message}`)])
    }
  }

  server.on('connection', (session) => {
    session.on('message', (data) => void obey(session, String(data)))
    session.on('close', () => sessions.delete(session))
    // Without a listener, an 'error' event would be thrown and could end the process. Terminating
    // leads to 'close', which removes the session from the set.
    session.on('error', () => session.terminate())
  })
  return {
    port: (server.address() as AddressInfo).port,
    async close() {
      devices.close()
      // Closing the server waits for open connections to end, so they are ended first.
      for (const client of server.clients) client.terminate()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

function send(session: WebSocket, messages: Message[]) {
  for (const message of messages) session.send(JSON.stringify(message))
}

/**
 * Ways in which a trainer can be controlled, by their number in the messages. Each has the name of the field with its value, such as a
 * power.
 */
const trainerModes: Record<number, [mode: TrainerMode, field: string]> = {
  1: ['erg', 'Power'],
  2: ['resistance', 'Scale'],
  3: ['standard', 'Level'],
}

function steer(devices: DecodedDevices, id: string, command: Record<string, unknown>) {
  // For example, `{ Mode: 1, Power: 200 }` gives "erg" and "Power", and so steers with the value
  // 200. An unknown number gives an empty array, which leaves `mode` undefined.
  const [mode, field] = trainerModes[command.Mode as number] ?? []
  if (!mode) throw new Error('there is no such trainer mode')
  return devices.steer(id, mode, command[field!] as number)
}
