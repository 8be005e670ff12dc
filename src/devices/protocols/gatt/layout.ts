import { readLittleEndian } from '../bytes'

/** Describes how to decode one field in the value of a Bluetooth characteristic. The fields follow each other in the order of the list. */
export interface FieldDefinition {
  /** Name of the field in the decoded object. */
  readonly prop: string
  /** Length of the field in bytes. Fields of a `concat` group may have fractions: 1.5 means 12 bits. */
  readonly length?: number
  readonly signed?: boolean
  /** To get the field's value, the received number is multiplied by `coefficient`, then `offset` is added. */
  readonly coefficient?: number
  readonly offset?: number
  /**
   * Says that the field is present only if an earlier field of flags contains a certain flag, or with `false`, if it
   * doesn't. `entry` is the flag's index in the list of flags, not a bit number.
   */
  readonly condition?: readonly [flags: string, entry: number, isSet?: boolean]
  /** Says that the field is present only if the earlier field `prop` has this value. */
  readonly discriminator?: readonly [prop: string, value: number]
  /**
   * For a field of flags: their definitions, from the lowest bit up. The field's value is the list of the numbers of
   * the set flags; flags with a name also become fields of their own.
   */
  readonly bitField?: readonly BitDefinition[]
  readonly enumerations?: Enumerations
  /** Fields of a nested record. */
  readonly fields?: readonly FieldDefinition[]
  /** True when the fields of the group `fields` are bits of one number, from the lowest bit up. */
  readonly concat?: boolean
  /**
   * Function that decodes the field, for formats that the other options can't describe. Returns the value and the
   * number of bytes it used.
   */
  readonly transform?: (record: DecodedRecord, bytes: Uint8Array) => readonly [value: unknown, length: number]
}

export interface BitDefinition {
  readonly prop?: string
  /** Number of bits. Default: 1. */
  readonly size?: number
  readonly enumerations?: Enumerations
}

type Enumerations = readonly (readonly [number: number, label: string])[]

// A decoded value of a Bluetooth characteristic. Its fields have the type `any`, as they depend on the definitions that decoded it.
export type DecodedRecord = Record<string, any>

/**
 * Decodes the value of a Bluetooth characteristic. Missing bytes at the end count as 0. With `isMeasurement`, fields
 * without any byte stay undefined instead, as a measurement that was cut off doesn't mean 0 watts.
 */
export function decodeFields(fields: readonly FieldDefinition[], bytes: Uint8Array, isMeasurement = false): DecodedRecord {
  const record: DecodedRecord = {}
  readFields(record, fields, bytes, isMeasurement)
  return record
}

/** Decodes the fields, adds them to `record`, and returns the number of bytes they used. */
function readFields(record: DecodedRecord, fields: readonly FieldDefinition[], bytes: Uint8Array, isMeasurement: boolean): number {
  let position = 0
  for (const field of fields) {
    if (!isPresent(field, record)) continue
    if (isMeasurement && position >= bytes.length) break
    const [value, length] = readField(field, record, bytes.subarray(position), isMeasurement)
    record[field.prop] = value
    position += length
  }
  return position
}

function isPresent({ condition, discriminator }: FieldDefinition, record: DecodedRecord): boolean {
  if (condition) {
    const [flags, entry, isSet = true] = condition
    if (Boolean(record[flags]?.[entry]) !== isSet) return false
  }
  return !discriminator || record[discriminator[0]] === discriminator[1]
}

function readField(field: FieldDefinition, record: DecodedRecord, bytes: Uint8Array, isMeasurement: boolean): readonly [unknown, number] {
  const { length = 0, bitField, fields, enumerations, transform } = field
  const word = (signed = false) => readLittleEndian(bytes.subarray(0, length), signed)
  if (bitField) return [readBits(bitField, word(), record), length]
  if (fields && field.concat) return unpack(fields, bytes)
  if (fields) {
    const group: DecodedRecord = {}
    const taken = readFields(group, fields, bytes, isMeasurement)
    return [group, taken]
  }
  if (enumerations) return [labelOf(enumerations, word()), length]
  return transform ? transform(record, bytes) : [scaled(field, word(field.signed)), length]
}

function readBits(entries: readonly BitDefinition[], word: number, record: DecodedRecord): number[] {
  let position = 0
  return entries.map(({ prop, size = 1, enumerations }) => {
    const value = cut(word, position, size)
    position += size
    if (prop) record[prop] = (enumerations && labelOf(enumerations, value)) ?? (size === 1 ? value === 1 : value)
    return value
  })
}

function unpack(fields: readonly FieldDefinition[], bytes: Uint8Array): readonly [DecodedRecord, number] {
  const total = fields.reduce((sum, { length = 0 }) => sum + length, 0)
  const word = readLittleEndian(bytes.subarray(0, total))
  const record: DecodedRecord = {}
  let position = 0
  for (const field of fields) {
    const bits = 8 * (field.length ?? 0)
    record[field.prop] = scaled(field, cut(word, position, bits))
    position += bits
  }
  return [record, total]
}

/** Extracts bits of a number by division, as bit operators only work with 32 bits. */
const cut = (word: number, position: number, size: number) => Math.floor(word / 2 ** position) % 2 ** size

const scaled = ({ coefficient = 1, offset = 0 }: FieldDefinition, value: number) => value * coefficient + offset

const labelOf = (enumerations: Enumerations, value: number) => enumerations.find(([number]) => number === value)?.[1]
