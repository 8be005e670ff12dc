import { DateTime } from 'luxon'
import type { MessageBus } from '../../core/bus/message-bus'
import { type Message, MessageType } from '../../core/bus/message-type'
import type { Clock } from '../../core/clock'
import { characteristicDefinitionsByUuid } from '../protocols/gatt/tables'
import type { SupplementalLogFile } from './supplemental-log-file'

/** Writes each message between the application and its Bluetooth devices to a log file. */
export class BleMessageLog {
  /** The name that each Bluetooth device advertises, by the device's identifier. */
  readonly #names = new Map<string, string>()

  constructor(
    private readonly file: Pick<SupplementalLogFile, 'isEnabled' | 'write'>,
    private readonly bus: Pick<MessageBus, 'interceptMessages'>,
    private readonly clock: Clock,
  ) {}

  start() {
    // Intercept the messages of the bus instead of subscribing to them: a device's services arrive as a reply, which subscribers don't
    // receive.
    this.bus.interceptMessages(({ message }) => {
      this.#hear(message)
      return true
    })
  }

  #hear(message: Message) {
    switch (message.type) {
      case MessageType.BleChildDiscover: {
        const { id, advertisement } = message.peripheral
        if (advertisement.localName) this.#names.set(id, advertisement.localName)
        return this.#append(id, 'received advertisingData')
      }
      case MessageType.BleChildDeviceOnDiscoverServicesAndCharacteristics: {
        const { deviceIdentifier, services, characteristics } = message
        const known = characteristics.filter(({ uuid }) => characteristicDefinitionsByUuid.has(uuid))
        for (const { uuid } of services) this.#append(deviceIdentifier, `serviceDiscover ${uuid}`)
        for (const { uuid } of known) this.#append(deviceIdentifier, `characteristicDiscover ${uuid}`)
        return
      }
      case MessageType.BleChildDeviceOnCharacteristicRead: {
        const { deviceIdentifier, characteristicUuid, data, isNotification } = message
        return this.#append(deviceIdentifier, `characteristic${isNotification ? 'Notify' : 'Read'} ${characteristicUuid}: [${data}]`)
      }
      case MessageType.BleChildDeviceCharacteristicWrite: {
        const { deviceIdentifier, characteristicUuid, data, withoutResponse } = message
        const how = `${withoutResponse ? 'without' : 'with'} response`
        return this.#append(deviceIdentifier, `characteristicWrite ${how} ${characteristicUuid}: [${data}]`)
      }
    }
  }

  #append(deviceIdentifier: string, event: string) {
    if (!this.file.isEnabled) return
    const time = DateTime.fromMillis(this.clock.now()).toISO()
    this.file.write(`${time}\t${this.#names.get(deviceIdentifier) ?? ''} ${event}`)
  }
}
