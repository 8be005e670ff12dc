import { computed, makeObservable, observable, runInAction } from 'mobx'
import type { Clock } from '../../../core/clock'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { AntConnector, AntDevice } from '../../contracts'
import { ConnectionState } from '../../states'
import { NativeAntDevice } from './ant-device'
import type { NativeSessionAntModule } from './ant-module'
import type { NativeAntSnapshot } from './protocol'

/** Finds and holds the ANT+ devices that the native session program controls. */
export class NativeAntConnector implements AntConnector {
  readonly name = 'ANT'
  readonly devices = new Map<string, NativeAntDevice>()
  onRemovedDevice?: (device: AntDevice) => void
  isStarted = false
  isSuspended = false
  /** True when the native session program has reported an ANT stick that can be used. */
  isStickAvailable = false
  /**
   * When a device was removed: the number of its last snapshot by then, by device id. Snapshots up to this number are
   * outdated, and must not bring the device back.
   */
  readonly #removedGenerations = new Map<string, number>()
  #onDiscovered: (device: AntDevice) => void = () => {}
  /** Calls to the session program run one after the other. Each waits until the previous one has settled. */
  #changes: Promise<unknown> = Promise.resolve()
  #isListening = false
  #isSearching = false
  /**
   * How often the session program has reported the state of the ANT stick. Used to notice a report that arrives during
   * a call and is newer than the call's result.
   */
  #reports = 0
  #hasStartFailed = false

  constructor(
    private readonly session: NativeSessionAntModule,
    private readonly clock: Clock,
    private readonly log: TaggedLogger,
  ) {
    makeObservable(this, { isStarted: observable, isSuspended: observable, isStickAvailable: observable, isAvailable: computed })
  }

  get isAvailable(): boolean {
    return this.isStarted && !this.isSuspended && this.isStickAvailable
  }

  start() {
    return this.#change(() => this.#start())
  }

  resume() {
    return this.#change(async () => {
      await this.#start()
      await this.#search()
    })
  }

  startSearch() {
    return this.#change(() => this.#search())
  }

  stopSearch() {
    return this.#change(async () => {
      if (!this.isStarted || this.isSuspended) return
      await this.session.stopSearch()
      this.#isSearching = false
    })
  }

  suspend() {
    return this.#change(async () => {
      this.#hasStartFailed = false
      this.#isSearching = false
      runInAction(() => {
        this.isSuspended = true
        this.isStickAvailable = false
      })
      try {
        await this.session.suspend()
      } finally {
        runInAction(() => {
          for (const device of [...this.devices.values()]) this.#remove(device)
          this.isStarted = false
        })
      }
    })
  }

  async removeDisconnectedLikeDevices() {
    for (const device of [...this.devices.values()]) {
      // Keep devices in the list that are still disconnecting, as the session program must not forget them yet.
      if (device.connectionState !== ConnectionState.Disconnected) continue
      const { endpointIdentifier: id, generation } = device
      try {
        await this.session.forget(id)
        if (device.generation === generation) this.#remove(device)
      } catch (error) {
        this.log.log('native ANT forget failed', id, error)
      }
    }
  }

  setDiscoveredANTDeviceListener(listener: (device: AntDevice) => void) {
    this.#onDiscovered = listener
  }

  /** Switches the detection of devices that are out of range, which is always on in the session program. So this does nothing. */
  setDoLostDeviceDetection() {}

  #change(work: () => Promise<void>): Promise<void> {
    const change = this.#changes.then(work)
    this.#changes = change.catch(() => {})
    return change
  }

  async #start() {
    if (this.isStarted && !this.isSuspended) return
    if (!this.#isListening) this.#listen()
    this.#isListening = true
    runInAction(() => {
      this.isStarted = true
      this.isSuspended = false
    })
    try {
      await this.session.start()
      this.#hasStartFailed = false
    } catch (error) {
      this.#hasStartFailed = true
      runInAction(() => {
        this.isStarted = false
        this.isStickAvailable = false
      })
      throw error
    }
  }

  async #search() {
    if (!this.isStarted || this.isSuspended || this.#isSearching) return
    const reports = this.#reports
    await this.session.startSearch()
    if (reports === this.#reports) this.#isSearching = true
  }

  #listen() {
    this.session.listen({
      state: (state, isAvailable) => this.#stateChanged(state, isAvailable),
      snapshot: (snapshot) => this.#receive(snapshot),
      removed: (id, generation) => {
        this.#block(id, generation)
        const device = this.devices.get(id)
        if (device && generation >= device.generation) this.#remove(device)
      },
      commandResult: (result) => {
        if (!result.success) this.log.log('native ANT command failed', result)
      },
      spawned: () => {
        const startAgain = async () => {
          if (this.#hasStartFailed) await this.#start()
        }
        this.#change(startAgain).catch((error) => this.log.log('native ANT restart failed', error))
      },
    })
  }

  #stateChanged(state: string, isAvailable: boolean) {
    this.#reports++
    this.#isSearching = isAvailable && state === 'searching'
    runInAction(() => {
      this.isStickAvailable = isAvailable
      if (!isAvailable) for (const device of this.devices.values()) device.onStickLost()
    })
  }

  #receive(snapshot: NativeAntSnapshot) {
    const { id, generation, deviceType, deviceNumber } = snapshot
    if (!this.isStarted || this.isSuspended || generation <= this.#removedGeneration(id)) return
    if (id !== `ant:${deviceType}:${deviceNumber}`) return this.log.log('native ANT snapshot of another device than its id says', id)
    const device = this.devices.get(id) ?? new NativeAntDevice(id, this.session, this.clock, (what, error) => this.log.log(what, error))
    this.devices.set(id, device)
    if (device.applySnapshot(snapshot)) this.#onDiscovered(device)
  }

  #remove(device: NativeAntDevice) {
    const { endpointIdentifier: id, generation } = device
    this.#block(id, generation)
    if (this.devices.get(id) !== device) return
    this.devices.delete(id)
    device.dispose()
    this.onRemovedDevice?.(device)
  }

  #block(id: string, generation: number) {
    this.#removedGenerations.set(id, Math.max(generation, this.#removedGeneration(id)))
  }

  #removedGeneration(id: string): number {
    return this.#removedGenerations.get(id) ?? -1
  }
}
