import { computed, makeObservable, reaction } from 'mobx'
import { systemClock } from '../../src/core/clock'
import type { TaggedLoggerFactory } from '../../src/core/logging/tagged-logger'
import type { AntDevice, BlePeripheral } from '../../src/devices/contracts'
import type { FoundDevice } from '../../src/devices/found-devices'
import { AntPlusBehavior } from '../../src/devices/protocols/ant/behavior'
import { DesktopANTDevice } from '../../src/devices/protocols/ant/device'
import type { BehaviorDevice, DeviceBehavior } from '../../src/devices/protocols/behavior'
import { behaviorsFor } from '../../src/devices/protocols/ble/factories'
import { NativeSnapshotBehavior } from '../../src/devices/protocols/native-snapshot'
import type { TrainerModeRequest } from '../../src/devices/protocols/trainer-modes'
import { ConnectionState } from '../../src/devices/states'
import { NativeAntDevice } from '../../src/devices/transports/native/ant-device'
import { NativeBleDevice } from '../../src/devices/transports/native/ble-device'
import type { TrainerMode } from '../../src/enums/devices'

/** None for a device that nobody understands, or that has told too little of itself. */
export function demoDeviceFor({ name, device }: FoundDevice, loggers: TaggedLoggerFactory): DemoDevice | undefined {
  if (!device) return
  const [first, ...others] = behaviorsOf(device, loggers)
  return first && new DemoDevice(name, device, [first, ...others])
}

/** A device with its behaviours. The first one gives the values, and commands go to each that knows them. */
export class DemoDevice implements BehaviorDevice {
  readonly ble: BlePeripheral | null
  readonly ant: AntDevice | null
  readonly clock = systemClock
  readonly userConfigurationStore = { wheelCircumference: 2096, userWeight: 75 }

  constructor(
    readonly name: string,
    { ble, ant }: { readonly ble: BlePeripheral | null; readonly ant: AntDevice | null },
    private readonly behaviors: readonly [DeviceBehavior, ...DeviceBehavior[]],
  ) {
    this.ble = ble
    this.ant = ant
    makeObservable(this, { isConnected: computed })
    for (const behavior of behaviors) behavior.init(this)
    reaction(
      () => ble?.characteristicNotification,
      (notification) => {
        const { characteristic } = notification ?? {}
        if (characteristic?.value) this.values.onBLECharacteristicNotify?.(characteristic.serviceUuid, characteristic)
      },
    )
  }

  get isConnected() {
    return (this.ble ?? this.ant)?.connectionState === ConnectionState.Connected
  }

  get values(): DeviceBehavior {
    return this.behaviors[0]
  }

  supports(mode: TrainerMode) {
    return this.behaviors.some(({ supportedTrainerModes }) => supportedTrainerModes?.includes(mode))
  }

  async setTrainerMode(request: TrainerModeRequest) {
    const able = this.behaviors.filter(({ supportedTrainerModes }) => supportedTrainerModes?.includes(request.mode))
    await Promise.all(able.map((behavior) => behavior.setTrainerMode?.(request)))
  }
}

function behaviorsOf({ ble, ant }: NonNullable<FoundDevice['device']>, loggers: TaggedLoggerFactory): DeviceBehavior[] {
  const native = ble instanceof NativeBleDevice ? ble : ant instanceof NativeAntDevice ? ant.behaviorSource : undefined
  if (native) return [new NativeSnapshotBehavior(native, loggers.makeTaggedLogger('NativeSnapshotBehavior'))]
  if (ant instanceof DesktopANTDevice) return [new AntPlusBehavior(ant)]
  return ble ? behaviorsFor(ble, loggers) : []
}
