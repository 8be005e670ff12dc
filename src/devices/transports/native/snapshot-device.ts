import { action, computed, makeObservable, observable, observableRef } from 'mobx'
import type { Clock } from '../../../core/clock'
import { Presence } from '../../presence'
import { ConnectionState } from '../../states'
import type { NativeSnapshot, NativeTrainerMode } from './protocol'

/** Commands to a device, the same for Bluetooth and ANT+. */
export interface NativeDeviceControl {
  /** Sets the mode of a trainer. `value` is the target in watts, the resistance from 0 to 1, or the level, depending on the mode. */
  setTrainerMode(id: string, mode: NativeTrainerMode, value: number): Promise<void>
  requestCalibration(id: string): Promise<void>
  cancelCalibration(id: string): Promise<void>
  setTargetTilt(id: string, percentage: number): Promise<void>
}

/** Snapshots of a device, and the commands to it. */
export interface SnapshotSource {
  readonly deviceIdentifier: string
  readonly snapshot: NativeSnapshot | null
  /** True when the measurements are outdated. */
  readonly isSnapshotStale: boolean
  readonly module: NativeDeviceControl
}

/** Milliseconds after which a snapshot is outdated. One arrives each second. */
const freshMs = 15_000
/** Time limit in milliseconds for the session program to report that it has begun to connect. */
const answerMs = 20_000

const states: Partial<Record<string, ConnectionState>> = {
  connecting: ConnectionState.Connecting,
  connected: ConnectionState.Connected,
  disconnecting: ConnectionState.Disconnecting,
}

/** Base of devices whose connection and protocol are handled by the session program. */
export abstract class SnapshotDevice<Snapshot extends NativeSnapshot> {
  /** The latest snapshot. Each one is a new object. */
  snapshot: Snapshot | null = null
  connectionState = ConnectionState.Disconnected
  readonly #fresh: Presence
  /** Ends the wait for the session program's report after a call to connect. Until then snapshots still have the state "disconnected". */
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

  /** Stores a snapshot. Returns false if it was outdated. */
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

  /** Starts connecting. Rejects if the command fails. */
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
