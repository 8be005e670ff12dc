// Functions that read and write numbers in the messages of devices, which have the low byte first.

/** Reads a number from bytes. Signed numbers are in two's complement over all given bytes. An empty array gives 0. */
export function readLittleEndian(bytes: ArrayLike<number>, signed = false): number {
  let value = 0
  for (let i = bytes.length - 1; i >= 0; i--) value = value * 256 + bytes[i]!
  const range = 256 ** bytes.length
  return signed && value >= range / 2 ? value - range : value
}

/**
 * Converts the integer part of a number to bytes, also of a negative one: -1 has all bits set. Only 32 bits are
 * written, further bytes are 0.
 */
export function toLittleEndianBytes(value: number, length = 4): number[] {
  const word = value >>> 0
  return Array.from({ length }, (_, i) => (i < 4 ? (word >>> (8 * i)) & 0xff : 0))
}

/** Formats bytes as readable text, such as "0a ff 00". */
export const toHexString = (bytes: ArrayLike<number>): string => Array.from(bytes, hexByte).join(' ')

export const hexByte = (byte: number): string => byte.toString(16).padStart(2, '0')
