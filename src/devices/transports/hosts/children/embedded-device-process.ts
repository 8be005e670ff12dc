import { type ChildProcess, spawn } from 'node:child_process'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { BusValueProducer } from '../../../../core/bus/bus-values'
import type { MessageBus } from '../../../../core/bus/message-bus'
import { systemClock } from '../../../../core/clock'
import { type Config, config } from '../../../../core/config'
import type { TaggedLogger } from '../../../../core/logging/tagged-logger'
import { createExitLatch, stopWithEscalation } from './child-end'

export interface EmbeddedDeviceOptions {
  disableBluetooth: boolean
  disableAntDongleDetection: boolean
  /**
   * Value of the application's command line switch `--pipe`, which may be empty. Only development builds pass it on to
   * the device service.
   */
  pipedDeviceNetworks?: string
}

interface Running {
  child: ChildProcess
  exited: Promise<void>
}

const restartWindowMs = 600_000
const maxRestarts = 3

/**
 * Runs the embedded device service, a program that provides trainers and sensors to the main window over a local
 * WebSocket. It's restarted when it ends. The main window learns its port from the bus value `WebSocketPort`.
 */
export class EmbeddedDeviceProcess {
  readonly #port: BusValueProducer<'WebSocketPort'>
  #running: Running | undefined
  /** Options with which the device service was last started. Undefined when it was stopped. */
  #options: EmbeddedDeviceOptions | undefined
  #stopped = Promise.resolve()
  #cancelRestart = () => {}
  #restartTimes: number[] = []
  #reportedUnavailable = false

  constructor(
    messageBus: MessageBus,
    private readonly log: TaggedLogger,
    private readonly dataDirectory: string,
    /** Path of the device service's program. Undefined on systems without it. */
    private readonly program: string | undefined,
    private readonly clock = systemClock,
    private readonly build: Config = config,
  ) {
    this.#port = new BusValueProducer('WebSocketPort', messageBus)
  }

  /** True while the device service should run. False when it was stopped, or ended by itself too often. */
  get isStarted() {
    return this.#options !== undefined
  }

  start(options: EmbeddedDeviceOptions) {
    const stopped = this.stop()
    this.#options = options
    const { program } = this
    if (program) {
      this.#restartTimes = []
      // Wait until the previous process of the device service has ended, as it still uses the radio.
      void stopped.then(() => this.#options === options && this.#spawn(program, options))
    } else if (!this.#reportedUnavailable) {
      this.#reportedUnavailable = true
      this.log.log('Embedded device service is not available on Linux; not starting it')
    }
  }

  /** Stops the device service. Resolves when it has ended, or when waiting for it was given up. */
  stop(): Promise<void> {
    this.#options = undefined
    this.#cancelRestart()
    const running = this.#running
    this.#running = undefined
    if (running) {
      const kill = (signal: NodeJS.Signals) => running.child.kill(signal)
      this.#stopped = stopWithEscalation(running.exited, kill, (line) => this.log.log(line), 'SIGTERM', this.clock)
    }
    return this.#stopped
  }

  #spawn(program: string, options: EmbeddedDeviceOptions) {
    const args = [...this.#arguments(options)]
    console.log('EmbeddedDeviceService: Using', program, args.join(','))
    const [command, ...first] = program.endsWith('.js') ? [process.execPath, program] : [program]
    // The device service's standard input stays open as long as this process runs. When it closes, the service exits.
    const child = spawn(command!, [...first, ...args], { windowsHide: true })
    const { exited, markExited } = createExitLatch()
    this.#running = { child, exited }

    const ended = (reason: string) => {
      markExited()
      this.#ended(child, reason, () => this.#spawn(program, options))
    }
    child.on('exit', (code, signal) => ended(`exited (code ${code}, signal ${signal})`))
    child.on('error', (error) => {
      if (child.pid === undefined) ended(`could not start (${error})`)
      else this.log.log(`Service process reported an error (${error})`)
    })
    createInterface(child.stdout).on('line', (line) => {
      const port = Number(/Server started at [^\s:]*:(\d+)/.exec(line)?.[1])
      if (port) this.#port.produce(port)
      console.log('EmbeddedDeviceService:', line)
    })
    createInterface(child.stderr).on('line', (line) => console.log('EmbeddedDeviceService: standard error:', line))
  }

  *#arguments({ disableBluetooth, disableAntDongleDetection, pipedDeviceNetworks }: EmbeddedDeviceOptions) {
    const { version, channel, gitCommitHash } = this.build
    const internal = channel === 'Development'
    yield* ['--verbose', '--dataDirectory', this.dataDirectory]
    yield* ['--version', version, '--channel', channel, '--gitCommit', gitCommitHash]
    if (!internal) yield '--enableRaygun'
    if (disableBluetooth) yield '--disableBluetooth'
    if (disableAntDongleDetection) yield '--disableAntDongleDetection'
    if (internal && pipedDeviceNetworks !== undefined) yield pipedDeviceNetworks ? `--pipe:${pipedDeviceNetworks}` : '--pipe'
  }

  #ended(child: ChildProcess, reason: string, spawnAgain: () => void) {
    if (this.#running?.child !== child) return this.log.log(`Service process ${reason} after close`)
    this.#running = undefined
    const now = this.clock.now()
    this.#restartTimes = this.#restartTimes.filter((time) => now - time < restartWindowMs)
    if (this.#restartTimes.length >= maxRestarts) {
      this.#options = undefined
      return this.log.log(`Service process ${reason}; not restarting after 3 restarts within 10 minutes`)
    }
    const count = this.#restartTimes.push(now)
    const delay = 1000 * 2 ** (count - 1)
    this.log.log(`Service process ${reason}; restarting in ${delay}ms, restart ${count} of ${maxRestarts}`)
    this.#cancelRestart = this.clock.after(delay, spawnAgain)
  }
}

/**
 * Path of the device service's program. Released builds contain it, except on Linux. `GF_DEVICE_SERVICE` sets another
 * path in development builds.
 */
export function deviceServiceProgram(
  applicationFolder: string,
  platform = process.platform,
  isRelease = config.isRelease,
  other = process.env.GF_DEVICE_SERVICE,
): string | undefined {
  if (other && !isRelease) return other
  if (platform === 'linux') return
  const path =
    platform === 'darwin'
      ? 'Mac/GlimmerFenn.Embedded.Mac.app/Contents/MacOS/GlimmerFenn.Embedded.Mac'
      : 'Windows/GlimmerFenn.Embedded.Windows.exe'
  return join(applicationFolder, 'EmbeddedDeviceService', path)
}
