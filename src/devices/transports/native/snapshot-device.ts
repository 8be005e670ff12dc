import { action, computed, makeObservable, observable, observableRef } from 'mobx'
import type { Clock } from '../../../core/clock'
import { Presence } from '../../presence'
import { ConnectionState } from '../../states'
import type { NativeSnapshot, NativeTrainerMode } from './protocol'

/** Commands to a device that the native session program controls, the same for Bluetooth and ANT+. */
export interface NativeDeviceControl {
  /** Sets the mode of a trainer. `value` is the target in watts, the resistance from 0 to 1, or the level, depending on the mode. */
  setTrainerMode(id: string, mode: NativeTrainerMode, value: number): Promise<void>
  requestCalibration(id: string): Promise<void>
  cancelCalibration(id: string): Promise<void>
  setTargetTilt(id: string, percentage: number): Promise<void>
}

/** The latest values (snapshot) that the session program has sent for a device, and the commands to the device. */
export interface SnapshotSource {
  readonly deviceIdentifier: string
  readonly snapshot: NativeSnapshot | null
  /** True when the measurements are outdated. */
  readonly isSnapshotStale: boolean
  readonly module: NativeDeviceControl
}

/** Milliseconds after which a device's last snapshot (all its values) is too old to be used. One arrives each second. */
const freshMs = 15_000
/** Time limit in milliseconds for the session program to report that it has begun to connect to a device. */
const answerMs = 20_000

const states: Partial<Record<string, ConnectionState>> = {
  connecting: ConnectionState.Connecting,
  connected: ConnectionState.Connected,
  disconnecting: ConnectionState.Disconnecting,
}

/** Base class for devices whose connection and protocol are handled by the native session program. */
export abstract class SnapshotDevice<Snapshot extends NativeSnapshot> {
  /** All values of the device, as last sent by the session program. Each time it's a new object. */
  snapshot: Snapshot | null = null
  connectionState = ConnectionState.Disconnected
  readonly #fresh: Presence
  /**
   * Cancels the time limit for the session program to begin connecting. Undefined when it has begun or wasn't asked to.
   * Until it has begun, it still reports the device as disconnected, which is ignored.
   */
  #attempt?: () => void

  constructor(protected readonly clock: Clock) {
    this.#fresh = new Presence(freshMs, clock)
    makeObservable<this, 'setConnectionState'>(this, {
      snapshot: observableRef,
      connectionState: observable,
      isSnapshotStale: computed,
      applySnapshot: action,
      markDisconnected: action,
      setConnectionState: action,
    })
  }

  get isSnapshotStale(): boolean {
    return this.#fresh.isLost
  }

  /** Stores the device's values from the session program. Returns false if they were older than the last ones. */
  applySnapshot(snapshot: Snapshot): boolean {
    this.snapshot = snapshot
    const state = states[snapshot.state ?? ''] ?? ConnectionState.Disconnected
    if (state !== ConnectionState.Disconnected) this.#endAttempt()
    if (!this.#attempt) this.connectionState = state
    this.#fresh.see()
    return true
  }

  markDisconnected() {
    this.#endAttempt()
    this.connectionState = ConnectionState.Disconnected
    this.#fresh.end()
    const { snapshot } = this
    if (snapshot?.isCalibrating || snapshot?.isCalibrationReady)
      this.snapshot = { ...snapshot, isCalibrating: false, isCalibrationReady: false }
  }

  /** Starts connecting to the device. Rejects if the command fails. */
  protected async attempt(connect: () => Promise<void>) {
    const attempt = this.clock.after(answerMs, () => this.markDisconnected())
    this.#attempt = attempt
    this.setConnectionState(ConnectionState.Connecting)
    try {
      await connect()
    } catch (error) {
      if (this.#attempt === attempt) this.markDisconnected()
      throw error
    }
  }

  protected setConnectionState(state: ConnectionState) {
    this.connectionState = state
  }

  #endAttempt() {
    this.#attempt?.()
    this.#attempt = undefined
  }
}
