import { makeObservable, observable, observableRef } from 'mobx'
import type { AntDeviceType } from '../../../../domain/devices/identity'
import type { AntParsedMessage } from '../data-messages'

/** Takes what it understands out of a device's pages, inside an action. Values stay undefined until the first has come. */
export interface AntProfile {
  take(message: AntParsedMessage): void
}

/** What a device tells of itself. The numbers are those of ANT+. */
export interface AntIdentity {
  readonly manufacturerId?: number
  readonly modelNumber?: number
  readonly hardwareVersion?: number
  readonly softwareVersion?: number
}

const batteryLevels = [undefined, 1, 0.75, 0.5, 0.25, 0.05]

/** From 0 to 1; sensors only know whether theirs is new, good, ok, low or critical. */
export const batteryLevelOf = (status: number): number | undefined => batteryLevels[(status & 0x70) >> 4]

/** Straps, speed and cadence sensors tell of themselves beside their values, without being asked. */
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
