// Devices send numbers with their low byte first.

/** Two's complement over the width of the bytes, if signed. No bytes are 0. */
export function readLittleEndian(bytes: ArrayLike<number>, signed = false): number {
  let value = 0
  for (let i = bytes.length - 1; i >= 0; i--) value = value * 256 + bytes[i]!
  const range = 256 ** bytes.length
  return signed && value >= range / 2 ? value - range : value
}

/** The whole part, also of negative numbers: -1 is all ones. Only 32 bits are sent, further bytes are 0. */
export function toLittleEndianBytes(value: number, length = 4): number[] {
  const word = value >>> 0
  return Array.from({ length }, (_, i) => (i < 4 ? (word >>> (8 * i)) & 0xff : 0))
}

/** For people: "0a ff 00". */
export const toHexString = (bytes: ArrayLike<number>): string => Array.from(bytes, hexByte).join(' ')

export const hexByte = (byte: number): string => byte.toString(16).padStart(2, '0')
