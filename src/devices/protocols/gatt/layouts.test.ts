/*
 * Runs the field definitions of the real characteristics against sample messages. Each row names a
 * definition, gives the bytes as hex text and lists the fields to check. The bytes go through
 * decodeFields with the definition's own settings, and the results are compared after rounding.
 * Rows with cut-off or unusual messages fix what happens to missing bytes, optional fields and
 * unknown codes.
 */
import { expect, test } from 'vitest'
import { decodeFields } from './layout'
import { type CharacteristicDefinition, GattCharacteristicDefinitions as definitions } from './tables'

/**
 * Passing isMeasurement on matters for short messages: a power measurement of 00 00 has no power
 * at all, while the status 14 03 has a time of 0. In the indoor bike row 44 00 f6 09 b5 00 c8 00
 * the flags have bits 2 and 6 set and bit 0 clear, so speed 0x09f6 = 2550, cadence 181 and power
 * 200 follow, still in the units of the message. The assertion on fields means that only
 * definitions with a field list can be used in the table.
 */
const decode = ({ fields, isMeasurement }: CharacteristicDefinition, text: string) =>
  decodeFields(
    fields!,
    Uint8Array.from(text.split(' '), (digits) => Number.parseInt(digits, 16)),
    isMeasurement,
  )

/** Values recorded from real devices, with their decoded fields. Undefined means that the value doesn't contain the field. */
test.each<[keyof typeof definitions, bytes: string, meaning: Record<string, unknown>]>([
  ['HeartRateMeasurement', '00 48', { value: 72, sensorContactStatus: 0, energyExpended: undefined, rrIntervals: undefined }],
  ['HeartRateMeasurement', '16 48 00 04 33 03 07', { value: 72, sensorContactStatus: 3, rrIntervals: [1000, 800] }],
  ['HeartRateMeasurement', '19 48 02 0a 00 00 04', { value: 584, energyExpended: 10, rrIntervals: [1000] }],
  ['HeartRateMeasurement', '00', { value: undefined }],

  [
    'CscMeasurement',
    '02 0a 00 00 14',
    { crankRevolutionData: { cumulativeCrankRevolutions: 10, lastCrankEventTime: 5 }, wheelRevolutionData: undefined },
  ],
  ['CyclingPowerMeasurement', '00 00 fa 00', { instantaneousPower: 250, accumulatedTorqueSource: 'Wheel Based' }],
  ['CyclingPowerMeasurement', '00 00 06 ff', { instantaneousPower: -250 }],
  ['CyclingPowerMeasurement', '00 00', { instantaneousPower: undefined }],
  [
    'CyclingPowerMeasurement',
    '20 01 fa 00 0a 00 00 14 5a 40 0b',
    {
      crankRevolutionData: { cumulativeCrankRevolutions: 10, lastCrankEventTime: 5 },
      extremeAngles: { maximumAngle: 90, minimumAngle: 180 },
    },
  ],
  ['CyclingPowerMeasurement', '00 08 00 00 00 05', { accumulatedEnergy: 1_280_000 }],
  [
    'CyclingPowerFeature',
    '0c 00 00 00',
    {
      wheelRevolutionDataSupported: true,
      offsetCompensationSupported: false,
      sensorMeasurementContext: 'Force based',
      distributeSystemSupport: 'Unspecified (legacy sensor)',
    },
  ],
  ['BatteryLevel', '55', { batteryLevel: { level: 85 } }],

  ['FitnessMachineControlPoint', '80 00 01', { key: 128, response: { haveControl: true } }],
  ['FitnessMachineControlPoint', '80 00 05', { response: { haveControl: false } }],
  ['FitnessMachineControlPoint', '80 13 01 b0 04 6c 0b', { response: { spindownRequestSuccessful: true, lowSpeed: 12, highSpeed: 29.24 } }],
  ['FitnessMachineControlPoint', '80 13 04', { response: { spindownRequestSuccessful: false } }],
  ['FitnessMachineControlPoint', '80 05 01', { response: {} }],
  [
    'FitnessMachineFeature',
    '02 40 00 00 0c 80 00 00',
    { cadenceSupported: true, powerTargetSettingSupported: true, spinDownControlSupported: true },
  ],
  [
    'FitnessMachineIndoorBikeData',
    '44 00 f6 09 b5 00 c8 00',
    { instantaneousSpeed: 2550, instantaneousCadence: 181, instantaneousPower: 200 },
  ],
  ['FitnessMachineIndoorBikeData', '41 00 c8 00', { instantaneousSpeed: undefined, instantaneousPower: 200 }],
  ['FitnessMachineIndoorBikeData', '01 03 10 00 20 00 02 48', { totalEnergy: 16, energyPerHour: 32, energyPerMinute: 2, heartRate: 72 }],
  ['FitnessMachineIndoorBikeData', '01 03 10 00 20 00', { totalEnergy: undefined, energyPerHour: undefined, heartRate: undefined }],
  ['FitnessMachineIndoorBikeData', '01 02 48', { heartRate: 72 }],
  ['FitnessMachineResistanceRange', '00 00 c8 00 01 00', { minimum: 0, maximum: 200, minimumIncrement: 1 }],
  ['FitnessMachineResistanceRange', '00 c8 01', { minimum: 0, maximum: 200, minimumIncrement: 1 }],
  ['FitnessMachinePowerRange', 'f6 ff d0 07 01 00', { minimum: -10, maximum: 2000, minimumIncrement: 1 }],
  ['FitnessMachineStatus', '14 02 e8 03', { spindown: { status: 2, time: 1 } }],
  ['FitnessMachineStatus', '14 03', { spindown: { status: 3, time: 0 } }],
  ['FitnessMachineStatus', 'ff', { key: 255, controlPermissionLost: 0 }],
  [
    'FitnessMachineStatus',
    '12 e8 03 90 01 28 33',
    { indoorBikeSimulationParametersChanged: { windSpeed: 1, grade: 4, crr: 0.004, cw: 0.51 } },
  ],
  ['FitnessMachineStatus', '02 02', { stoppedOrPausedByUser: 2 }],
  ['FitnessMachineStatus', '02 07', { stoppedOrPausedByUser: undefined }],
  [
    'FitnessMachineStatus',
    '0f 01 00 02 00',
    { targetedTimeInTwoHeartRateZonesChanged: { targetedTimeInFatBurnZone: 1, targetedTimeInFitnessZone: 2 } },
  ],

  ['WahooCyclingPowerControlPoint', '01 42 01 00', { response: { key: 66, success: true } }],
  [
    'WahooCyclingPowerControlPoint',
    '01 49 01 00 05 06',
    { response: { key: 73, success: true, parameter: Uint8Array.of(5, 6), _parameter: '05 06' } },
  ],
  ['WahooCyclingPowerControlPoint', '01 41 00 00', { response: { key: 65, success: false } }],
  ['WahooCyclingPowerControlPoint', '5a b8 0b f4 7e 10 00', { event: { time: 3, temperature: 25, offset: 16 } }],
])('%s %s is decoded', (name, bytes, meaning) => {
  // The name is a key of the definitions, so a misspelt one in the table is a type error.
  const record = decode(definitions[name], bytes)
  // Rounds each number, however deeply nested, to six decimals, so that products such as 3 * 0.1 =
  // 0.30000000000000004 equal their short form. Undefined is replaced by null first, because
  // JSON.stringify would return undefined for it and JSON.parse would then throw. Byte arrays
  // become plain objects with their indexes as keys, on both sides alike.
  const numbers = (value: unknown) =>
    JSON.parse(JSON.stringify(value ?? null), (_, part) => (typeof part === 'number' ? Number(part.toFixed(6)) : part))
  // Only the listed fields are compared, so a row may leave out whatever isn't its subject, and
  // extra decoded fields go unnoticed. A field listed as undefined must be missing or undefined in
  // the record, and a 0 there fails. The name of the field is passed as the message, to show which
  // one of a row differs.
  for (const [prop, value] of Object.entries(meaning)) expect(numbers(record[prop]), prop).toEqual(numbers(value))
})
