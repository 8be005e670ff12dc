import { expect, test } from 'vitest'
import { readLittleEndian, toHexString, toLittleEndianBytes } from './bytes'

test.each<[bytes: number[], unsigned: number, signed: number]>([
  [[0x34, 0x12], 4660, 4660],
  [[0xff, 0xff], 65535, -1],
  [[0x00, 0x00, 0x00, 0x80], 2147483648, -2147483648],
  [[0x00, 0x00, 0x80], 8388608, -8388608],
  [[], 0, 0],
])('the bytes %o are read as %d, or as %d if signed', (bytes, unsigned, signed) => {
  expect([readLittleEndian(bytes), readLittleEndian(bytes, true)]).toEqual([unsigned, signed])
})

test.each<[value: number, length: number, bytes: string]>([
  [500, 2, 'f4 01'],
  [70000, 2, '70 11'],
  [3, 1, '03'],
  [-1, 2, 'ff ff'],
  [-2.9, 1, 'fe'],
  [7, 5, '07 00 00 00 00'],
])('%d is written in %d bytes', (value, length, bytes) => {
  expect(toHexString(toLittleEndianBytes(value, length))).toBe(bytes)
})
