import { action, computed, makeObservable, observableRef } from 'mobx'
import type { Clock } from '../../../core/clock'
import { toHexString } from '../bytes'
import { type DecodedRecord, decodeFields } from './layout'
import { CscInterpreter, powerCounters, speedAndCadenceCounters } from './revolutions'
import { type CharacteristicDefinition, characteristicDefinitionsByUuid, GattCharacteristicDefinitions } from './tables'

/** What the Bluetooth device allows for a characteristic, such as reading and writing. */
export type CharacteristicProperty = 'read' | 'write' | 'writeWithoutResponse' | 'notify' | 'indicate'

export interface CharacteristicDescription {
  /** UUIDs with all 32 digits, see `normalizeBleUuid`. */
  readonly uuid: string
  readonly serviceUuid: string
  readonly properties: readonly CharacteristicProperty[]
}

const counters = new Map([
  [GattCharacteristicDefinitions.CscMeasurement.uuid, speedAndCadenceCounters],
  [GattCharacteristicDefinitions.CyclingPowerMeasurement.uuid, powerCounters],
])

/** A characteristic (a value with a UUID) of a Bluetooth device. Each transport has a subclass that reads and writes it. */
export abstract class BleCharacteristic {
  readonly uuid: string
  readonly serviceUuid: string
  readonly properties: readonly CharacteristicProperty[]
  readonly definition: CharacteristicDefinition | undefined
  /** The bytes of the last received value. Null until the first one has arrived. */
  raw: Uint8Array | null = null
  /** The last received value in decoded form: an object with named fields, a text, or the raw bytes if the format is unknown. */
  value: DecodedRecord | string | Uint8Array | null = null
  readonly #interpreters: readonly CscInterpreter[]

  constructor(
    { uuid, serviceUuid, properties }: CharacteristicDescription,
    protected readonly clock: Pick<Clock, 'now'>,
  ) {
    this.uuid = uuid
    this.serviceUuid = serviceUuid
    this.properties = properties
    this.definition = characteristicDefinitionsByUuid.get(uuid)
    this.#interpreters = (counters.get(uuid) ?? []).map((counter) => new CscInterpreter(counter))
    makeObservable(this, { raw: observableRef, value: observableRef, formattedValue: computed, onNewValue: action })
  }

  /** Requests the value from the device. It arrives through `onNewValue`. */
  abstract read(): Promise<void>
  /** Writes bytes to the device. Resolves when the device has accepted them and rejects when it hasn't. */
  abstract write(bytes: Uint8Array): Promise<void>

  get name(): string {
    return this.definition?.name ?? ''
  }

  get isIndicatable(): boolean {
    return this.properties.includes('indicate')
  }

  get isNotifiable(): boolean {
    return this.properties.includes('notify')
  }

  get isReadable(): boolean {
    return this.properties.includes('read')
  }

  get isWritableWithResponse(): boolean {
    return this.properties.includes('write')
  }

  get isWritableWithoutResponse(): boolean {
    return this.properties.includes('writeWithoutResponse')
  }

  get formattedValue(): string {
    const { value } = this
    if (value === null) return '---'
    if (typeof value === 'string') return value
    return value instanceof Uint8Array ? toHexString(value) : JSON.stringify(value)
  }

  onNewValue(bytes: Uint8Array | null) {
    this.raw = bytes
    this.value = bytes && this.#decode(bytes)
  }

  #decode(bytes: Uint8Array): DecodedRecord | string | Uint8Array {
    const { isText, fields, isMeasurement } = this.definition ?? {}
    // Remove the zeros that devices append to texts to reach a fixed length.
    if (isText) return new TextDecoder().decode(bytes).replace(/\0+$/, '')
    if (!fields) return bytes
    const record = decodeFields(fields, bytes, isMeasurement)
    const now = this.clock.now()
    for (const interpreter of this.#interpreters) interpreter.augment(record, now)
    record.timestamp = now
    return record
  }
}
