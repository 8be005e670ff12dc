import { computed, makeObservable, reaction } from 'mobx'
import { systemClock } from '../../src/core/clock'
import type { AntDevice, BlePeripheral } from '../../src/devices/contracts'
import type { BehaviorDevice, DeviceBehavior } from '../../src/devices/protocols/behavior'
import type { TrainerModeRequest } from '../../src/devices/protocols/trainer-modes'
import { ConnectionState } from '../../src/devices/states'
import type { TrainerMode } from '../../src/enums/devices'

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
