import { readLittleEndian } from '../bytes'

/** What a value holds, byte after byte. */
export interface FieldDefinition {
  /** The name of the value in the record. */
  readonly prop: string
  /** In bytes. Inside a packed group also parts of them: 1.5 are 12 bits. */
  readonly length?: number
  readonly signed?: boolean
  /** The number on the wire is multiplied by this, then `offset` is added. */
  readonly coefficient?: number
  readonly offset?: number
  /** It's there if this entry of the flags is set, or with false: isn't set. Entries are counted, not bits. */
  readonly condition?: readonly [flags: string, entry: number, isSet?: boolean]
  /** It's there if a field before it has this value. */
  readonly discriminator?: readonly [prop: string, value: number]
  /** Flags, from the lowest bit up. The list of their numbers is the field's value; named ones stand beside it, too. */
  readonly bitField?: readonly BitDefinition[]
  readonly enumerations?: Enumerations
  /** A record in the record. */
  readonly fields?: readonly FieldDefinition[]
  /** The group is one number that is cut into its fields, from the lowest bit up. */
  readonly concat?: boolean
  /** For what no table can say: the value, and how many of the remaining bytes it takes. */
  readonly transform?: (record: DecodedRecord, bytes: Uint8Array) => readonly [value: unknown, length: number]
}

export interface BitDefinition {
  readonly prop?: string
  /** In bits; 1 if it isn't given. */
  readonly size?: number
  readonly enumerations?: Enumerations
}

type Enumerations = readonly (readonly [number: number, label: string])[]

// Its fields are known by the table that it was read with.
export type DecodedRecord = Record<string, any>

/**
 * Bytes that are missing at the end count as 0. With `isMeasurement` a field without any byte has no value instead: a
 * sensor that breaks off doesn't measure 0 watts.
 */
export function decodeFields(fields: readonly FieldDefinition[], bytes: Uint8Array, isMeasurement = false): DecodedRecord {
  const record: DecodedRecord = {}
  readFields(record, fields, bytes, isMeasurement)
  return record
}

/** Answers how many bytes the fields took. */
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

/** Bit operators would end at 32 bits. */
const cut = (word: number, position: number, size: number) => Math.floor(word / 2 ** position) % 2 ** size

const scaled = ({ coefficient = 1, offset = 0 }: FieldDefinition, value: number) => value * coefficient + offset

const labelOf = (enumerations: Enumerations, value: number) => enumerations.find(([number]) => number === value)?.[1]
