import { autorun, computed, computedStruct, makeObservable, runInAction } from 'mobx'
import type { Clock } from '../../../core/clock'
import { AntDeviceType } from '../../../domain/devices/identity'
import type { SensorType } from '../../../enums/devices'
import type { AntDevice } from '../../contracts'
import type { AntIdentity } from '../../protocols/ant/profiles/profile'
import type { UserConfiguration } from '../../protocols/behavior'
import { nativeSensorType } from '../../protocols/native-sensor-type'
import { ConnectionState } from '../../states'
import type { NativeSessionAntModule } from './ant-module'
import type { NativeAntSnapshot } from './protocol'
import { SnapshotDevice, type SnapshotSource } from './snapshot-device'

/** An ANT+ device that the native session program controls. */
export class NativeAntDevice extends SnapshotDevice<NativeAntSnapshot> implements AntDevice {
  /** Time to wait for the device's maker and model. Always 0, as they are known by the time that the device is found. */
  readonly productInfoTimeout = 0
  #offset?: number
  #rider?: UserConfiguration
  #unfollowRider = () => {}

  constructor(
    readonly endpointIdentifier: string,
    private readonly session: NativeSessionAntModule,
    clock: Clock,
    private readonly onError: (what: string, error: unknown) => void,
  ) {
    super(clock)
    makeObservable(this, {
      deviceNumber: computed,
      displayName: computed,
      sensorType: computed,
      isFecDevice: computed,
      isLost: computed,
      rssi: computed,
      identity: computedStruct,
    })
  }

  get generation(): number {
    return this.snapshot?.generation ?? -1
  }

  get deviceNumber(): number {
    return this.snapshot?.deviceNumber ?? 0
  }

  get displayName(): string {
    return this.snapshot?.name ?? `ANT+ ${this.deviceNumber}`
  }

  get sensorType(): SensorType {
    return nativeSensorType(this.snapshot?.sensorType)
  }

  get isFecDevice(): boolean {
    return this.snapshot?.isTrainer ?? false
  }

  get isLost(): boolean {
    return this.snapshot?.isLost ?? true
  }

  get rssi(): number | undefined {
    return this.snapshot?.signalStrength
  }

  get identity(): AntIdentity {
    const { manufacturerId, modelNumber, hardwareVersion, softwareVersion } = this.snapshot ?? {}
    return { manufacturerId, modelNumber, hardwareVersion, softwareVersion }
  }

  override get isSnapshotStale(): boolean {
    return super.isSnapshotStale || this.isLost
  }

  /** Properties of this device in the form that `NativeSnapshotBehavior` needs. */
  get behaviorSource(): SnapshotSource {
    const device = this
    const { session, endpointIdentifier } = this
    return {
      deviceIdentifier: endpointIdentifier,
      get snapshot() {
        return device.snapshot
      },
      get isSnapshotStale() {
        return device.isSnapshotStale
      },
      module: {
        setTrainerMode: session.setTrainerMode,
        requestCalibration: () =>
          device.snapshot?.supportsSpindownCalibration
            ? session.requestSpindown(endpointIdentifier)
            : session.requestZeroCalibration(endpointIdentifier),
        cancelCalibration: session.cancelSpindown,
        setTargetTilt: () => Promise.reject(new Error('ANT tilt control is not supported')),
      },
    }
  }

  override applySnapshot(snapshot: NativeAntSnapshot): boolean {
    return snapshot.id === this.endpointIdentifier && snapshot.generation >= this.generation && super.applySnapshot(snapshot)
  }

  async connect() {
    if (this.connectionState !== ConnectionState.Disconnected) return
    await this.#try('connect', () =>
      this.attempt(() => {
        // Send the rider's weight, the wheel size and the offset again: the device may have been switched off, or changed by another
        // program.
        if (this.#rider) this.#sendRider(this.#rider)
        if (this.snapshot?.deviceType === AntDeviceType.BicyclePower_0x0B) this.#sendOffset()
        return this.session.connect(this.endpointIdentifier)
      }),
    )
  }

  /** Starts disconnecting from the device. `connectionState` changes when the session program reports it. */
  disconnect() {
    return this.#try('disconnect', () => this.session.disconnect(this.endpointIdentifier))
  }

  /** Zero offset of a power meter: what it measured without load at its last calibration. */
  get offset(): number | undefined {
    return this.#offset
  }

  set offset(offset: number | undefined) {
    this.#offset = offset
    this.#sendOffset()
  }

  /** Sends the rider's weight and wheel size to the device now and after each change. */
  setUserConfigurationStore(store: UserConfiguration) {
    this.#rider = store
    this.#unfollowRider()
    this.#unfollowRider = autorun(() => this.#sendRider(store))
  }

  /** Called when the ANT stick was removed. Marks the device as out of range, as the session program sends no values without the stick. */
  onStickLost() {
    this.markDisconnected()
    runInAction(() => (this.snapshot = this.snapshot && { ...this.snapshot, isLost: true }))
  }

  dispose() {
    this.#unfollowRider()
    this.markDisconnected()
  }

  #sendRider({ wheelCircumference, userWeight }: UserConfiguration) {
    void this.#try('user configuration', () => this.session.setUserConfig(this.endpointIdentifier, wheelCircumference / 1000, userWeight))
  }

  #sendOffset() {
    const offset = this.#offset
    if (offset !== undefined) void this.#try('calibration offset', () => this.session.setCalibrationOffset(this.endpointIdentifier, offset))
  }

  async #try(what: string, work: () => Promise<void>) {
    await work().catch((error) => this.onError(`native ANT ${what} failed`, error))
  }
}
