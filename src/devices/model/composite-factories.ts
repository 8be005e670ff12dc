import type { Clock } from '../../core/clock'
import type { TaggedLoggerFactory } from '../../core/logging/tagged-logger'
import type { AntDevice, BlePeripheral } from '../contracts'
import { AntPlusBehavior } from '../protocols/ant/behavior'
import { DesktopANTDevice } from '../protocols/ant/device'
import { behaviorsFor } from '../protocols/ble/factories'
import { NativeSnapshotBehavior } from '../protocols/native-snapshot'
import { NativeAntDevice } from '../transports/native/ant-device'
import { NativeBleDevice } from '../transports/native/ble-device'
import type { SnapshotSource } from '../transports/native/snapshot-device'
import { CompositeDevice } from './composite-device'
import { SimulatedBehavior, SimulatedBleDevice } from './simulated/device'

/**
 * Creates a `CompositeDevice` from a Bluetooth or ANT+ device. Returns undefined while the type of the device is
 * unknown: call again when it has sent more data.
 */
export class CompositeDeviceFactory {
  constructor(
    private readonly loggers: Pick<TaggedLoggerFactory, 'makeTaggedLogger'>,
    private readonly clock: Clock,
  ) {}

  createFromBLEDevice(peripheral: BlePeripheral): CompositeDevice | undefined {
    const behaviors = this.#behaviorsFor(peripheral)
    if (behaviors.length === 0) return undefined
    const device = this.#newDevice()
    device.setBle(peripheral)
    for (const behavior of behaviors) device.addBleBehavior(behavior)
    return device
  }

  createFromANTDevice(ant: AntDevice): CompositeDevice | undefined {
    const [behavior] = ant instanceof NativeAntDevice ? this.#ofSession(ant.behaviorSource) : this.#ofStick(ant)
    if (!behavior) return undefined
    const device = this.#newDevice()
    device.setANT(ant, behavior)
    return device
  }

  #behaviorsFor(peripheral: BlePeripheral) {
    if (peripheral instanceof NativeBleDevice) return this.#ofSession(peripheral)
    return peripheral instanceof SimulatedBleDevice ? [new SimulatedBehavior(peripheral)] : behaviorsFor(peripheral, this.loggers)
  }

  #newDevice() {
    return new CompositeDevice(this.loggers.makeTaggedLogger('CompositeDevice'), this.clock)
  }

  #ofStick(ant: AntDevice) {
    return ant instanceof DesktopANTDevice ? [new AntPlusBehavior(ant)] : []
  }

  #ofSession(source: SnapshotSource) {
    const { behaviorCount = 0, sensorType = 'none' } = source.snapshot ?? {}
    const isKnown = behaviorCount > 0 || sensorType !== 'none'
    return isKnown ? [new NativeSnapshotBehavior(source, this.loggers.makeTaggedLogger('NativeSnapshotBehavior'))] : []
  }
}
