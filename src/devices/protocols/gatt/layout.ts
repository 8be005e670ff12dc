import { readLittleEndian } from '../bytes'

/** Describes one field in a characteristic's value. The fields follow each other in the order of the list. */
export interface FieldDefinition {
  /** Name of the field in the decoded record. */
  readonly prop: string
  /** Length in bytes. Fields of a `concat` group may have fractions: 1.5 means 12 bits. */
  readonly length?: number
  readonly signed?: boolean
  /** The received number is multiplied by `coefficient`, then `offset` is added. */
  readonly coefficient?: number
  readonly offset?: number
  /**
   * The field is present only if this entry of the flags is set, or with `false`, if it isn't. `entry` is an index in
   * the list of flags, not a bit number.
   */
  readonly condition?: readonly [flags: string, entry: number, isSet?: boolean]
  /** The field is present only if an earlier field has this value. */
  readonly discriminator?: readonly [prop: string, value: number]
  /** Flags from the lowest bit up. The field's value is the list of their numbers; flags with a name also become fields of the record. */
  readonly bitField?: readonly BitDefinition[]
  readonly enumerations?: Enumerations
  /** Fields of a nested record. */
  readonly fields?: readonly FieldDefinition[]
  /** True when the fields of the group are bits of one number, from the lowest bit up. */
  readonly concat?: boolean
  /** Custom decoder for formats that the other options can't describe. Returns the value and the number of bytes it used. */
  readonly transform?: (record: DecodedRecord, bytes: Uint8Array) => readonly [value: unknown, length: number]
}

export interface BitDefinition {
  readonly prop?: string
  /** Number of bits. Default: 1. */
  readonly size?: number
  readonly enumerations?: Enumerations
}

type Enumerations = readonly (readonly [number: number, label: string])[]

// A record with fields of type `any`, as they depend on the definitions that decoded it.
export type DecodedRecord = Record<string, any>

/**
 * Decodes a value. Missing bytes at the end count as 0. With `isMeasurement`, fields without any byte stay undefined
 * instead, as a truncated measurement doesn't mean 0 watts.
 */
export function decodeFields(fields: readonly FieldDefinition[], bytes: Uint8Array, isMeasurement = false): DecodedRecord {
  const record: DecodedRecord = {}
  readFields(record, fields, bytes, isMeasurement)
  return record
}

/** Decodes the fields into the record, and returns the number of bytes they used. */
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

/** Extracts bits by division, as bit operators only work with 32 bits. */
const cut = (word: number, position: number, size: number) => Math.floor(word / 2 ** position) % 2 ** size

const scaled = ({ coefficient = 1, offset = 0 }: FieldDefinition, value: number) => value * coefficient + offset

const labelOf = (enumerations: Enumerations, value: number) => enumerations.find(([number]) => number === value)?.[1]
