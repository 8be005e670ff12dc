import { action, computed, makeObservable, observable, observableRef } from 'mobx'
import type { Clock } from '../../../core/clock'
import { Presence } from '../../presence'
import { ConnectionState } from '../../states'
import type { NativeSnapshot, NativeTrainerMode } from './protocol'

/** How a device is steered, whichever radio reaches it. */
export interface NativeDeviceControl {
  /** Watts, a resistance from 0 to 1, or a level. */
  setTrainerMode(id: string, mode: NativeTrainerMode, value: number): Promise<void>
  requestCalibration(id: string): Promise<void>
  cancelCalibration(id: string): Promise<void>
  setTargetTilt(id: string, percentage: number): Promise<void>
}

/** For whoever reads and steers a device by its snapshots. */
export interface SnapshotSource {
  readonly deviceIdentifier: string
  readonly snapshot: NativeSnapshot | null
  /** Its measured values are out of date. */
  readonly isSnapshotStale: boolean
  readonly module: NativeDeviceControl
}

/** One comes each second. */
const freshMs = 15_000
/** The program tells at once that it has begun to connect. */
const answerMs = 20_000

const states: Partial<Record<string, ConnectionState>> = {
  connecting: ConnectionState.Connecting,
  connected: ConnectionState.Connected,
  disconnecting: ConnectionState.Disconnecting,
}

/** A device that the session program connects and understands. */
export abstract class SnapshotDevice<Snapshot extends NativeSnapshot> {
  /** The latest. Each is a new object. */
  snapshot: Snapshot | null = null
  connectionState = ConnectionState.Disconnected
  readonly #fresh: Presence
  /** Ends the wait for the program's answer to a connect. Until then, snapshots still say "disconnected". */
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

  /** Answers false for one that comes too late. */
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

  /** Fails as the command does. */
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
