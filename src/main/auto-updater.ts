import type { MessageBus } from '../core/bus/message-bus'
import { type Message, MessageType } from '../core/bus/message-type'
import { systemClock } from '../core/clock'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { app } from '../platform/main/app'
import type { power } from '../platform/main/power'
import type { Updater } from '../platform/main/updater'
import type { Computer } from '../platform/node/computer'

const second = 1000
const minute = 60 * second
const hour = 60 * minute

const restartIdleTimeSeconds = 4 * 60 * 60
const minRestartAttemptDelaySeconds = 60
const afterRideRestartDelaySeconds = 30 * 60
const afterRideUpdateCheckDelayHours = 0.5
const updateCheckDelayHours = 24
const installQuitTimeoutMinutes = 5

const owner = 'app-update'

/**
 * Decides when to look for a new version of the application and when to install it: never during a ride or while the computer is in use.
 */
export class AutoUpdater {
  #updateReady = false
  #checking = false
  #rideIsLoaded = false
  #checkAfterRide = false
  #cancelRestartAttempt = () => {}
  #cancelUpdateCheck = () => {}
  #cancelInstallWatch: (() => void) | undefined

  constructor(
    private readonly log: TaggedLogger,
    private readonly updater: Updater,
    private readonly messageBus: MessageBus,
    private readonly system: Pick<typeof power, 'idleSeconds'>,
    private readonly application: Pick<typeof app, 'quit'>,
    isOsSupportedByFutureUpdates: boolean,
    private readonly clock = systemClock,
  ) {
    if (isOsSupportedByFutureUpdates) {
      log.log('This system is supported by future updates. Switching to the channel "next"')
      updater.setChannel('next')
    }
    updater.on('log', (level, text) => log.log(`autoUpdater ${level} [${JSON.stringify(text)}]`))
    updater.on('available', () => this.#publish({ type: MessageType.UpdateAvailable }))
    updater.on('progress', (info) => this.#publish({ type: MessageType.UpdateProgress, info }))
    updater.on('none', () => {
      if (this.#rideIsLoaded) this.#checkAfterRide = true
      else this.scheduleUpdateCheck(updateCheckDelayHours)
    })
    updater.on('downloaded', () => {
      this.#updateReady = true
      this.#publish({ type: MessageType.UpdateReady, isReady: true })
      this.#publish({ type: MessageType.PowerSavingStart, owner })
      this.#cancelUpdateCheck()
      this.tryUpdateRestart()
    })
    messageBus.subscribe(MessageType.RideIsLoaded, ({ workoutId }) => this.#rideChanged(workoutId !== null))
    messageBus.subscribe(MessageType.IsUpdateReady, (_, reply) => reply?.({ type: MessageType.UpdateReady, isReady: this.#updateReady }))
    messageBus.subscribe(MessageType.RestartAndUpdate, () => this.restartWhenAsked())
  }

  get isUpdateReady() {
    return this.#updateReady
  }

  /** Whether the application was told to quit so that an update can be installed, but still runs. */
  get isInstallPending() {
    return this.#cancelInstallWatch !== undefined
  }

  async checkForUpdates(): Promise<void> {
    if (this.#rideIsLoaded) {
      this.#checkAfterRide = true
      return
    }
    this.log.log('CheckForUpdates. Action: Start')
    if (this.#checking || this.isInstallPending) return this.log.log('CheckForUpdates - busy - returning')
    this.#checking = true
    try {
      await this.updater.check()
    } catch (error) {
      this.log.log('CheckForUpdates. Action: Failed', error)
    }
    this.#checking = false
    this.log.log('CheckForUpdates. Action: Complete')
  }

  /**
   * Restarts the application into the new version if nobody has used the computer for four hours. Otherwise tries again as soon as that may
   * be so.
   */
  tryUpdateRestart() {
    if (this.isInstallPending) return this.log.log('tryUpdateRestart - install already pending')
    const idle = this.system.idleSeconds()
    const reason = this.#checking ? 'checking for updates' : this.#rideIsLoaded ? 'in ride' : `idleTimeSeconds: ${idle}`
    if (!this.#checking && !this.#rideIsLoaded && idle >= restartIdleTimeSeconds) return void this.quitAndInstallNoChecks()
    this.log.log('tryUpdateRestart - not ready', reason)
    this.scheduleRestartAttempt(Math.max(restartIdleTimeSeconds - idle, minRestartAttemptDelaySeconds))
  }

  /**
   * Restarts the application into its new version at once, because the member has asked for it. Does nothing during a ride, or if an update
   * is already being installed.
   */
  restartWhenAsked() {
    if (this.#rideIsLoaded || this.isInstallPending) this.log.log('restartWhenAsked - not now')
    else void this.quitAndInstallNoChecks()
  }

  async quitAndInstallNoChecks(relaunch = true): Promise<void> {
    this.log.log('quitAndInstall')
    this.#cancelRestartAttempt()
    this.#cancelUpdateCheck()
    this.#cancelInstallWatch?.()
    this.#cancelInstallWatch = this.clock.after(installQuitTimeoutMinutes * minute, () => {
      this.#cancelInstallWatch = undefined
      this.log.log("quitAndInstall did not quit the app; releasing the update's power-save hold")
      this.#publish({ type: MessageType.PowerSavingStop, owner })
    })
    try {
      await this.updater.quitAndInstall(relaunch)
    } catch (error) {
      this.log.log('quitAndInstall failed', error)
      if (!relaunch) await this.application.quit()
    }
  }

  /**
   * Installs the new version when the member has closed the last window. The new version doesn't start, and the application quits in any
   * case.
   */
  silentUpdateQuit(): Promise<void> {
    return this.quitAndInstallNoChecks(false)
  }

  scheduleRestartAttempt(seconds: number) {
    if (this.#rideIsLoaded) return
    this.#cancelRestartAttempt()
    this.#cancelRestartAttempt = this.clock.after(seconds * second, () => this.tryUpdateRestart())
  }

  scheduleUpdateCheck(hours: number) {
    this.#cancelUpdateCheck()
    this.#cancelUpdateCheck = this.clock.after(hours * hour, () => void this.checkForUpdates())
  }

  #rideChanged(isLoaded: boolean) {
    const ended = this.#rideIsLoaded && !isLoaded
    this.#rideIsLoaded = isLoaded
    if (!ended) return
    if (this.#updateReady) this.scheduleRestartAttempt(afterRideRestartDelaySeconds)
    else if (this.#checkAfterRide) {
      this.#checkAfterRide = false
      this.scheduleUpdateCheck(afterRideUpdateCheckDelayHours)
    }
  }

  #publish(message: Message) {
    void this.messageBus.publish(message)
  }
}

/**
 * Whether future versions of the application can run on this computer. They need 64-bit Windows 10, or macOS 11, whose kernel has version
 * 20.
 */
export function isOsSupportedByFutureUpdates({ platform, release, architecture }: Computer, wow64 = process.env.PROCESSOR_ARCHITEW6432) {
  const major = Number.parseInt(release, 10)
  if (platform === 'win32' && architecture === 'ia32' && wow64 !== 'AMD64') return false
  return Number.isNaN(major) || major >= ({ win32: 10, darwin: 20 }[platform] ?? 0)
}
