import { hexByte } from '../bytes'

/** The end of every UUID that the Bluetooth standard has given out. */
const bluetoothBase = '-0000-1000-8000-00805f9b34fb'

/** The one form in which UUIDs are compared: lower case, 128 bits. The bytes come with the highest first. */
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

/** Dashes don't count. */
export const bleUuidToBytes = (text: string): number[] =>
  (text.replaceAll('-', '').match(/../g) ?? []).map((digits) => Number.parseInt(digits, 16))

/** From 4, 8 or 32 digits in either case, with or without dashes. */
export const normalizeBleUuid = (text: string): string => toFullBleUuid(bleUuidToBytes(text))
