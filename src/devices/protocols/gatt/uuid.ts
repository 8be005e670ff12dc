import { hexByte } from '../bytes'

/** The digits with which all UUIDs end that the Bluetooth standard defines. */
const bluetoothBase = '-0000-1000-8000-00805f9b34fb'

/** Converts the bytes of a UUID, highest first, to the text form in which UUIDs are compared: lower case, 32 digits. */
export function toFullBleUuid(bytes: readonly number[]): string {
  const digits = bytes.map(hexByte).join('')
  switch (bytes.length) {
    case 2:
      return `0000${digits}${bluetoothBase}`
    case 4:
      return digits + bluetoothBase
    case 16:
      return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
    default:
      throw new Error(`Value does not look like a BLE UUID: [${bytes.join(' ')}]`)
  }
}

/** Converts the digits of a UUID to bytes. Dashes are ignored. */
export const bleUuidToBytes = (text: string): number[] =>
  (text.replaceAll('-', '').match(/../g) ?? []).map((digits) => Number.parseInt(digits, 16))

/** Converts a UUID with 4, 8 or 32 digits to its full form in lower case. Dashes are optional. */
export const normalizeBleUuid = (text: string): string => toFullBleUuid(bleUuidToBytes(text))
