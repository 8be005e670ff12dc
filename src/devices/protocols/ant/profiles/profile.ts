import { makeObservable, observable, observableRef } from 'mobx'
import type { AntDeviceType } from '../../../../domain/devices/identity'
import type { AntParsedMessage } from '../data-messages'

/**
 * Reads measured values from the types of data pages that it understands. Must be called inside a MobX action. Values
 * are undefined until the first has arrived.
 */
export interface AntProfile {
  take(message: AntParsedMessage): void
}

/** Maker, model and versions of a device, with the numbers that ANT+ assigns. */
export interface AntIdentity {
  readonly manufacturerId?: number
  readonly modelNumber?: number
  readonly hardwareVersion?: number
  readonly softwareVersion?: number
}

const batteryLevels = [undefined, 1, 0.75, 0.5, 0.25, 0.05]

/** Battery level from 0 to 1. Sensors only report whether it's new, good, ok, low or critical. */
export const batteryLevelOf = (status: number): number | undefined => batteryLevels[(status & 0x70) >> 4]

/**
 * Base class for heart rate, speed and cadence sensors. They send data about themselves, such as their maker, among the
 * measured values without being asked.
 */
export abstract class SelfDescribingProfile implements AntProfile {
  identity: AntIdentity = {}
  batteryLevel: number | undefined = undefined

  constructor(
    private readonly deviceType: AntDeviceType,
    private readonly battery: { readonly page: number; readonly levelOf: (page: readonly number[]) => number | undefined },
  ) {
    makeObservable(this, { identity: observableRef, batteryLevel: observable })
  }

  take(message: AntParsedMessage) {
    if (message.deviceTypeId !== this.deviceType) return
    const { payload: page, trustedPageNumber } = message
    if (trustedPageNumber === 2) this.identity = { ...this.identity, manufacturerId: page[1]! }
    if (trustedPageNumber === 3)
      this.identity = { ...this.identity, hardwareVersion: page[1]!, softwareVersion: page[2]!, modelNumber: page[3]! }
    if (trustedPageNumber === this.battery.page) this.batteryLevel = this.battery.levelOf(page) ?? this.batteryLevel
    this.measure(message)
  }

  protected abstract measure(message: AntParsedMessage): void
}
