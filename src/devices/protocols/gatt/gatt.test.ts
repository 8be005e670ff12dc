/*
 * Checks the generic parts of the Bluetooth decoding with small made-up inputs: UUIDs and their
 * names, field definitions, cadence from counters, and the values of a characteristic. One list of
 * field definitions is shared by the tests for complete and truncated data. The cadence test feeds
 * a whole sequence of messages to one interpreter, as its results depend on earlier messages. Byte
 * sequences are written as hex text and converted by a helper at the end.
 */
import { expect, test } from 'vitest'
import { TestClock } from '../../../core/clock'
import { BleCharacteristic } from './characteristic'
import { decodeFields, type FieldDefinition } from './layout'
import { CscInterpreter, powerCounters, speedAndCadenceCounters } from './revolutions'
import { characteristicDefinitionsByUuid, GattCharacteristicDefinitions, serviceNameForUuid } from './tables'
import { normalizeBleUuid } from './uuid'

// Short forms are filled up to the full 128 bits, a surplus fifth digit is ignored, and case and
// missing hyphens make no difference.
test.each([
  ['2a37', '00002a37-0000-1000-8000-00805f9b34fb'],
  ['2a37f', '00002a37-0000-1000-8000-00805f9b34fb'],
  ['a026e005', 'a026e005-0000-1000-8000-00805f9b34fb'],
  ['00002A37-0000-1000-8000-00805F9B34FB', '00002a37-0000-1000-8000-00805f9b34fb'],
  ['0000180d00001000800000805f9b34fb', '0000180d-0000-1000-8000-00805f9b34fb'],
])('the UUID %s is %s', (text, full) => expect(normalizeBleUuid(text)).toBe(full))

test('an invalid UUID is refused', () => {
  // The call is wrapped in a function so that expect can catch the error. Its message shows the
  // input as bytes, not as the original text.
  expect(() => normalizeBleUuid('010203')).toThrow('Value does not look like a BLE UUID: [1 2 3]')
})

test('names of services and characteristics are found by their UUID', () => {
  // This UUID belongs to a characteristic, so looking it up as a service must give null, while the
  // map of characteristics finds its name.
  const { uuid } = GattCharacteristicDefinitions.WahooAdvancedFitnessMachineCharacteristic
  expect([serviceNameForUuid(normalizeBleUuid('180d')), serviceNameForUuid(uuid), characteristicDefinitionsByUuid.get(uuid)?.name]).toEqual(
    ['Heart Rate', null, 'Wahoo Advanced Fitness Machine ControlPoint'],
  )
})

/**
 * The third flag is bit 3, because contact takes bits 1 and 2, yet the condition of angles refers
 * to it as entry 2. The two angles share three bytes, 12 bits each.
 */
const fields: FieldDefinition[] = [
  { prop: 'flags', length: 1, bitField: [{ prop: 'isWide' }, { prop: 'contact', size: 2 }, {}] },
  { prop: 'narrow', length: 1, condition: ['flags', 0, false] },
  { prop: 'wide', length: 2, signed: true, coefficient: 0.5, offset: 10, condition: ['flags', 0] },
  {
    prop: 'angles',
    concat: true,
    condition: ['flags', 2],
    fields: [
      { prop: 'high', length: 1.5 },
      { prop: 'low', length: 1.5 },
    ],
  },
  { prop: 'kind', length: 1, enumerations: [[1, 'one']], discriminator: ['narrow', 7] },
  { prop: 'rest', transform: (record, bytes) => [`${record.contact}:${bytes.length}`, bytes.length] },
]

// In the first case 23 61 45 is the number 0x456123, whose low 12 bits are 0x123 and whose high
// ones are 0x456. In the second, fe ff is -2, so wide is -2 * 0.5 + 10 = 9. In the third, the
// missing bytes count as 0, which gives 10.
test.each([
  [
    '08 07 23 61 45 01 ff',
    { flags: [0, 0, 1], isWide: false, contact: 0, narrow: 7, angles: { high: 0x123, low: 0x456 }, kind: 'one', rest: '0:1' },
  ],
  ['05 fe ff', { flags: [1, 2, 0], isWide: true, contact: 2, wide: 9, rest: '2:0' }],
  ['01', { flags: [1, 0, 0], isWide: true, contact: 0, wide: 10, rest: '0:0' }],
])('the bytes %s are decoded by their field definitions', (text, record) => expect(decodeFields(fields, bytes(text))).toEqual(record))

test('a truncated measurement has no values for the missing bytes', () => {
  // The same byte gives wide 10 and a rest above. As a measurement, decoding ends at the first
  // present field that has no bytes left.
  expect(decodeFields(fields, bytes('01'), true)).toEqual({ flags: [1, 0, 0], isWide: true, contact: 0 })
})

/**
 * Each entry has the current time in seconds, the crank's number of revolutions, the time of the last revolution, and
 * the resulting cadence.
 */
test.each<[string, typeof powerCounters, [number, number, number, number | undefined][]]>([
  [
    'a cadence sensor',
    speedAndCadenceCounters,
    [
      [5, 10, 5, 120],
      [6, 12, 6, 120],
      [8, 12, 6, 120],
      [9, 12, 6, 0],
      // The time of the first revolution after a stop includes the pause, so no cadence is computed from it.
      [10, 13, 10, 0],
      [11, 15, 11, 120],
    ],
  ],
  [
    // The sensor's time has returned to 0 since then, so nothing can be computed from the first message.
    'a sensor that connects 100 s after it was switched on',
    speedAndCadenceCounters,
    [
      [0, 150, 36, undefined],
      [1, 152, 37, 120],
    ],
  ],
  [
    'a power meter',
    powerCounters,
    [
      [0, 65535, 63.5, undefined],
      [1, 1, 0.5, 120],
    ],
  ],
  [
    // Meanwhile the sensor's time has returned to 0, so nothing can be computed from the first message.
    'a sensor that comes back after 100 s',
    powerCounters,
    [
      [0, 0, 1, undefined],
      [1, 2, 2, 120],
      [101, 202, 38, 0],
      [102, 204, 39, 120],
    ],
  ],
  [
    'a rider at rest',
    powerCounters,
    [
      [0, 7, 1, undefined],
      [1, 7, 1, 0],
    ],
  ],
])('the cadence of %s is computed from its counters', (_, counters, samples) => {
  // Both lists of counters begin with the crank, so the wheel isn't tested here. The interpreter
  // must be the same for all samples, as it compares each with the one before.
  const interpreter = new CscInterpreter(counters[0]!)
  // For the power meter, the counters wrap: 1 - 65535 + 65536 = 2 revolutions in 0.5 - 63.5 + 64 =
  // 1 s, so 120 per minute. For the late sensor, 150 revolutions in 36 s would be 250 per minute,
  // above the limit of 120, so the result is undefined.
  const cadences = samples.map(([now, cumulativeCrankRevolutions, lastCrankEventTime]) => {
    const record: Record<string, unknown> = { crankRevolutionData: { cumulativeCrankRevolutions, lastCrankEventTime } }
    // The samples have seconds, but augment expects milliseconds.
    interpreter.augment(record, now * 1000)
    return record.crankRpm
  })
  expect(cadences).toEqual(samples.map(([, , , cadence]) => cadence))
})

/**
 * Reading and writing do nothing, as the test passes values in through onNewValue.
 */
class TestCharacteristic extends BleCharacteristic {
  async read() {}
  async write() {}
}

// The model number is decoded as text without its final zero byte. The other two keep their raw
// bytes and are shown as hex.
test.each([
  ['2a24', '4b 49 43 4b 52 00', 'KICKR', 'KICKR'],
  ['2a01', '0a ff', bytes('0a ff'), '0a ff'],
  ['ffff', '01', bytes('01'), '01'],
])('the value of characteristic %s is decoded and formatted', (uuid, text, value, formatted) => {
  const characteristic = new TestCharacteristic({ uuid: normalizeBleUuid(uuid), serviceUuid: '', properties: ['notify'] }, new TestClock())
  // Checked before the first value arrives, when the placeholder is shown.
  expect({
    formattedValue: characteristic.formattedValue,
    isNotifiable: characteristic.isNotifiable,
    isReadable: characteristic.isReadable,
  }).toEqual({ formattedValue: '---', isNotifiable: true, isReadable: false })
  characteristic.onNewValue(bytes(text))
  expect({ characteristic: characteristic.value, formattedValue: characteristic.formattedValue }).toEqual({
    characteristic: value,
    formattedValue: formatted,
  })
})

/**
 * Must stay a function declaration: the table of the previous test calls it while the module
 * loads, before this line is reached.
 */
function bytes(text: string) {
  // The callback passes only the digits to parseInt, with base 16, because Uint8Array.from also
  // hands over the index, which would be taken as the base.
  return Uint8Array.from(text.split(' '), (digits) => Number.parseInt(digits, 16))
}
