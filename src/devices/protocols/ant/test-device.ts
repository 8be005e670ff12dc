import { observable, runInAction } from 'mobx'
import { TestClock } from '../../../core/clock'
import { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { AntDeviceType } from '../../../domain/devices/identity'
import { ConnectionState } from '../../states'
import type { BehaviorDevice } from '../behavior'
import { toHexString } from '../bytes'
import { AntPlusBehavior } from './behavior'
import { DesktopANTDevice } from './device'

/** Creates an ANT+ device for tests. `hear` lets it receive a data page, and `sent` holds the pages that the application has sent to it. */
export function hearing(deviceTypeId: AntDeviceType) {
  const clock = new TestClock()
  const sent: string[] = []
  const done = async () => {}
  const link = {
    channelConfig: { deviceNumber: 12345, deviceTypeId, transmissionTypeId: 5 },
    state: ConnectionState.Connected,
    send: async (page: readonly number[]) => void sent.push(toHexString(page)),
    connect: done,
    disconnect: done,
    forget() {},
  }
  const log = new TaggedLogger('', { log: () => {} })
  const device = new DesktopANTDevice(link, clock, log)
  const hear = (page: string, sender: number = deviceTypeId) => {
    const bytes = page.split(' ').map((byte) => Number.parseInt(byte, 16))
    device.onANTMessageReceived({ messageId: 0x4e, data: [1, ...bytes, 0x80, 0x39, 0x30, sender, 5] })
  }
  return { clock, device, hear, log, sent }
}

/** Creates the same ANT+ device for tests, together with the `DeviceBehavior` that reads its values and sends commands. */
export function behaving(deviceTypeId: AntDeviceType) {
  const heard = hearing(deviceTypeId)
  const state = observable({ isConnected: true })
  const device: BehaviorDevice = {
    name: 'Device',
    ble: null,
    ant: heard.device,
    clock: heard.clock,
    userConfigurationStore: { wheelCircumference: 2096, userWeight: 75 },
    isLost: false,
    get isConnected() {
      return state.isConnected
    },
  }
  const behavior = new AntPlusBehavior(heard.device)
  behavior.init(device)
  return { ...heard, behavior, loseLink: () => runInAction(() => (state.isConnected = false)) }
}
