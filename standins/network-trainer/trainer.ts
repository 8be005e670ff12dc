import { once } from 'node:events'
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { spinDownCommand, wahooAnswer, wahooCommand, wahooSpinDown } from '../devices/makers/wahoo-trainers'
import { powerMeasurement } from '../devices/measurements'
import { SpinDown } from '../devices/spin-down'
import { encode, type Frame, FrameReader, kind, type Result, result } from './frames'
import { RiderLink } from './rider-link'

const measurement = Buffer.from('00002a6300001000800000805f9b34fb', 'hex')
const controlPoint = Buffer.from('a026e0050a7d4ab397faf1500f9feb8b', 'hex')

/** Milliseconds between measurements. */
const interval = 250
/** Lowest speed in km/h from which the trainer can be calibrated, by letting its wheel roll on. */
const spinDownSpeed = 36

export interface TrainerOptions {
  /** The network port on which the trainer can be reached; 0 takes any free one. */
  port: number
  simulatorPort?: number
  /** Makes the trainer report a new target power at once, so that benchmarks don't measure how long the rider needs to reach it. */
  isAtOnce?: boolean
  report(command: string): void
}

/** Simulates a trainer in the network. It offers the same values and commands as over Bluetooth. */
export async function startNetworkTrainer(options: TrainerOptions) {
  const trainer = new NetworkTrainer(options)
  const server = createServer((socket) => trainer.serve(socket.setNoDelay()))
  try {
    await once(server.listen(options.port, '127.0.0.1'), 'listening')
  } catch (error) {
    trainer.close()
    throw error
  }
  return {
    port: (server.address() as AddressInfo).port,
    async close() {
      trainer.close()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

class NetworkTrainer {
  readonly #links = new Set<Link>()
  readonly #rider: RiderLink
  readonly #timer = setInterval(() => void this.#measure(), interval)
  #spinDown?: SpinDown
  /** A new target that the trainer already reports as its power, until the rider has had the time to reach it. */
  #target?: { watts: number; until: number }

  constructor(private readonly options: TrainerOptions) {
    this.#rider = new RiderLink(() => this.#dropAll(), options.simulatorPort)
  }

  serve(socket: Socket) {
    const link = new Link(socket, (command) => this.#obey(command))
    this.#links.add(link)
    socket.once('close', () => this.#links.delete(link))
  }

  close() {
    clearInterval(this.#timer)
    this.#rider.close()
    this.#dropAll()
  }

  #dropAll() {
    for (const { socket } of this.#links) socket.destroy()
  }

  #notify(characteristic: Buffer, value: Buffer) {
    for (const link of this.#links) link.notify(characteristic, value)
  }

  async #measure() {
    // The program that simulates the rider may end while it's asked for the rider's values.
    const ride = await this.#rider.ride().catch(() => undefined)
    if (!ride) return
    const { cadence, speed } = ride
    const power = this.#target && this.#target.until > Date.now() && cadence > 0 ? this.#target.watts : ride.power
    this.#notify(measurement, powerMeasurement(power, ride))
    const seconds = this.#spinDown?.take(speed)
    if (seconds === undefined) return
    this.#spinDown = undefined
    this.#notify(controlPoint, wahooSpinDown(seconds))
  }

  /** Runs a command that was written to the trainer. Returns whether it succeeded, or undefined when trainers are set not to answer. */
  async #obey(bytes: Buffer): Promise<boolean | undefined> {
    const command = wahooCommand(bytes)
    const text = command?.text ?? `command ${bytes.toString('hex')}`
    const isDone = command !== undefined && (await this.#rider.command(text, command.load))
    this.options.report(isDone === false ? `refuses ${text}` : text)
    if (!command || isDone === false) return false
    if (bytes[0] === spinDownCommand && isDone) this.#spinDown = new SpinDown(spinDownSpeed)
    const { load } = command
    if (load) this.#target = this.options.isAtOnce && 'watts' in load ? { watts: load.watts, until: Date.now() + 2000 } : undefined
    if (this.#target) void this.#measure()
    return isDone
  }
}

/** The connection of one application. */
class Link {
  readonly #frames = new FrameReader()
  readonly #subscribed = new Set<Buffer>()

  constructor(
    readonly socket: Socket,
    private readonly obey: (command: Buffer) => Promise<boolean | undefined>,
  ) {
    // Errors of the connection are ignored here, as the event 'close' follows them.
    socket.on('error', () => {})
    socket.on('data', (bytes) => {
      try {
        for (const frame of this.#frames.read(bytes)) void this.#answer(frame)
      } catch {
        socket.destroy()
      }
    })
  }

  notify(characteristic: Buffer, value: Buffer) {
    if (this.#subscribed.has(characteristic))
      this.#send(encode(kind.notification, 0, result.success, Buffer.concat([characteristic, value])))
  }

  async #answer(frame: Frame) {
    const code = await this.#obey(frame)
    this.#send(encode(frame.kind, frame.sequence, code, code === result.success ? frame.body.subarray(0, 16) : Buffer.alloc(0)))
  }

  async #obey({ version, kind: asked, body }: Frame): Promise<Result> {
    if (version !== 1) return result.unknownVersion
    if (asked !== kind.write && asked !== kind.enableNotifications) return result.unknownKind
    const characteristic = [measurement, controlPoint].find((uuid) => uuid.equals(body.subarray(0, 16)))
    if (!characteristic) return result.unknownCharacteristic
    const value = body.subarray(16)
    if (asked === kind.enableNotifications) {
      if (value[0]) this.#subscribed.add(characteristic)
      else this.#subscribed.delete(characteristic)
      return result.success
    }
    if (characteristic !== controlPoint) return result.notSupported
    if (value.length === 0) return result.writeFailed
    const isDone = await this.obey(value)
    // The trainer confirms the written command first, and then sends the answer as a notification.
    if (isDone !== undefined) setImmediate(() => this.notify(controlPoint, wahooAnswer(value[0]!, isDone)))
    return result.success
  }

  #send(bytes: Buffer) {
    if (this.socket.writable) this.socket.write(bytes)
  }
}
