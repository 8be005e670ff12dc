/*
 * Lists of field definitions that decodeFields walks from first to last, each field starting where
 * the previous one ended. What was decoded earlier decides what comes next: the first byte of a
 * command or status message selects the matching field through a discriminator, and the flags of a
 * measurement switch its fields on or off. Order in these lists is therefore part of the format.
 * Fields whose length or presence depends on the remaining bytes use a transform, which gets the
 * record so far and those bytes.
 */
import { roundToDigits } from '../../../domain/helpers/numbers'
import { readLittleEndian } from '../bytes'
import type { DecodedRecord, FieldDefinition } from './layout'

// How to decode the data of the standard Bluetooth service for fitness machines: measurements, features, commands and their responses.

export const FtmsControlPointCodes = {
  OpCode: {
    RequestControl: 0x00,
    Reset: 0x01,
    SetResistance: 0x04,
    /** Target power. */
    SetLoad: 0x05,
    StartSession: 0x07,
    StopSession: 0x08,
    SpinDownControl: 0x13,
    Response: 0x80,
  },
  OpCodeResponse: { Success: 0x01, OperationFailed: 0x04, ControlNotPermitted: 0x05 },
  SpinDownControl: { Start: 0x01, Ignore: 0x02 },
} as const

/**
 * The codes in OpCode are compared with the first byte of a status message in machineStatus, and
 * StopOrPauseProcedure lists the parameters accepted there for a stop or pause.
 */
export const FtmsStatusCodes = {
  SpinDownStatus: { SpinDownRequested: 1, Success: 2, Error: 3, StopPedaling: 4 },
  StopOrPauseProcedure: { Stop: 1, Pause: 2 },
  OpCode: {
    Reset: 1,
    StoppedOrPausedByUser: 2,
    StoppedBySafetyKey: 3,
    StartedOrResumedByUser: 4,
    TargetSpeedChanged: 5,
    TargetInclineChanged: 6,
    TargetResistanceLevelChanged: 7,
    TargetPowerChanged: 8,
    TargetHeartRateChanged: 9,
    TargetedExpendedEnergyChanged: 10,
    TargetedNumberOfStepsChanged: 11,
    TargetedNumberOfStridesChanged: 12,
    TargetedDistanceChanged: 13,
    TargetedTrainingTimeChanged: 14,
    TargetedTimeInTwoHeartRateZonesChanged: 15,
    TargetedTimeInThreeHeartRateZonesChanged: 16,
    TargetedTimeInFiveHeartRateZonesChanged: 17,
    IndoorBikeSimulationParametersChanged: 18,
    WheelCircumferenceChanged: 19,
    SpinDownStatus: 20,
    TargetedCadenceChanged: 21,
    ControlPermissionLost: 255,
  },
} as const

/** Speed in km/h at which the rider stops pedalling to calibrate the trainer, for trainers that don't report it. */
export const defaultSpindownReadySpeed = 38.62

/**
 * Commands and status messages number their codes separately: 4 is SetResistance in OpCode but
 * StartedOrResumedByUser in status, so the two must not be mixed up.
 */
const { OpCode, OpCodeResponse } = FtmsControlPointCodes
const status = FtmsStatusCodes.OpCode

/**
 * Past the end of the data subarray gives a shorter or empty slice instead of throwing.
 */
const sixteenBits = (bytes: Uint8Array, at: number, signed = false) => readLittleEndian(bytes.subarray(at, at + 2), signed)

/** Reads the trainer's response to a command: the command's code, the result, and its parameters. */
function readResponse(_: DecodedRecord, bytes: Uint8Array): readonly [DecodedRecord, number] {
  // The key byte has already been consumed, so for the message 80 00 01 the bytes here are 00 01:
  // command, then result.
  const isSuccess = bytes[1] === OpCodeResponse.Success
  const response: DecodedRecord = {}
  // Set for a refusal too, as false, because isControlResponse recognises the response by the
  // presence of this property.
  if (bytes[0] === OpCode.RequestControl) response.haveControl = isSuccess
  if (bytes[0] === OpCode.SpinDownControl) {
    // For 13 01 b0 04 6c 0b the low speed is 0x04b0 = 1200, so 12 km/h, and the high speed is
    // 0x0b6c = 2924, so 29.24 km/h. After a failure both speeds stay absent.
    response.spindownRequestSuccessful = isSuccess
    // Convert from units of 0.01 km/h.
    if (isSuccess) Object.assign(response, { lowSpeed: sixteenBits(bytes, 2) / 100, highSpeed: sixteenBits(bytes, 4) / 100 })
  }
  // A refused request for control is already reported as haveControl false. The same result for
  // another command means that control is no longer held.
  if (bytes[0] !== OpCode.RequestControl && bytes[1] === OpCodeResponse.ControlNotPermitted) response.hasLostControl = true
  // Claims all remaining bytes, including parameters of commands that aren't interpreted above.
  return [response, bytes.length]
}

/**
 * If the key isn't 0x80, the record contains nothing but the key.
 */
export const controlPoint: readonly FieldDefinition[] = [
  { prop: 'key', length: 1 },
  { prop: 'response', discriminator: ['key', OpCode.Response], transform: readResponse },
]

/**
 * Compares with undefined because false is also an answer: the trainer refused control. A missing
 * response gives false here.
 */
export const isControlResponse = (response: DecodedRecord | undefined): boolean => response?.haveControl !== undefined
export const isSpindownResponse = (response: DecodedRecord | undefined): boolean => response?.spindownRequestSuccessful !== undefined

/**
 * The position of a name is its bit number, so inserting or removing one shifts the meaning of
 * those after it.
 */
const named = (...props: readonly string[]) => props.map((prop) => ({ prop }))

/**
 * Two 32-bit words with 17 named bits each. The names become booleans directly in the decoded
 * record, so they must differ between the words. In 02 40 00 00 0c 80 00 00 the first word has
 * bits 1 and 14 set (cadence, power), the second has bits 2, 3 and 15 (resistance, power,
 * spin-down).
 */
export const features: readonly FieldDefinition[] = [
  {
    prop: 'fitnessMachineFeatures',
    length: 4,
    bitField: named(
      'averageSpeedSupported',
      'cadenceSupported',
      'totalDistanceSupported',
      'inclinationSupported',
      'elevationGainSupported',
      'paceSupported',
      'stepCountSupported',
      'resistanceLevelSupported',
      'strideCountSupported',
      'expendedEnergySupported',
      'heartRateMeasurementSupported',
      'metabolicEquivalentSupported',
      'elapsedTimeSupported',
      'remainingTimeSupported',
      'powerMeasurementSupported',
      'forceOnBeltAndPowerOutputSupported',
      'userDataRetentionSupported',
    ),
  },
  {
    prop: 'targetSettingFeatures',
    length: 4,
    bitField: named(
      'speedTargetSettingSupported',
      'inclinationTargetSettingSupported',
      'resistanceTargetSettingSupported',
      'powerTargetSettingSupported',
      'heartRateTargetSettingSupported',
      'targetedExpendedEnergyConfigurationSupported',
      'targetedStepNumbeConfigurationSupported',
      'targetedStrideNumberConfigurationSupported',
      'targetedDistanceConfigurationSupported',
      'targetedTrainingTimeConfigurationSupported',
      'targetedTimeInTwoHeartRateZonesConfigurationSupported',
      'targetedTimeInThreeHeartRateZonesConfigurationSupported',
      'targetedTimeInFiveHeartRateZonesConfigurationSupported',
      'indoorBikeSimulationParametersSupported',
      'wheelCircumferenceConfigurationSupported',
      'spinDownControlSupported',
      'targetedCadenceConfigurationSupported',
    ),
  },
]

/**
 * Fields for the used energy in a trainer's measurements. Trainers send either all of them or none, and without them
 * also omit the heart rate that follows.
 */
const energyBlock = ['energyPerHour', 'energyPerMinute']
/**
 * A total of 0 counts as present. This works only for fields listed after totalEnergy.
 */
const hasEnergy = (record: DecodedRecord) => record.totalEnergy !== undefined
/**
 * When the check fails, the field uses 0 bytes, so the next one reads from the same position. The
 * energy fields take 2 + 2 + 1 = 5 bytes. After the flags 01 03, the bytes 10 00 20 00 are too
 * few, so energy and heart rate stay undefined, while 10 00 20 00 02 48 gives 16, 32, 2 and a
 * heart rate of 72.
 */
const onlyWith =
  (isThere: (record: DecodedRecord, bytes: Uint8Array) => boolean, length: number): FieldDefinition['transform'] =>
  (record, bytes) =>
    isThere(record, bytes) ? [readLittleEndian(bytes.subarray(0, length)), length] : [undefined, 0]

/**
 * Fields of a trainer's measurements in the units in which it sends them: speeds in 0.01 km/h, cadences in half
 * revolutions per minute, power in watts.
 */
export const indoorBikeData: readonly FieldDefinition[] = [
  { prop: 'flags', length: 2, bitField: Array.from({ length: 13 }, () => ({})) },
  // The first flag means that more measurements follow in another message. Only the last message has the speed.
  { prop: 'instantaneousSpeed', length: 2, condition: ['flags', 0, false] },
  { prop: 'averageSpeed', length: 2, condition: ['flags', 1] },
  { prop: 'instantaneousCadence', length: 2, condition: ['flags', 2] },
  { prop: 'averageCadence', length: 2, condition: ['flags', 3] },
  { prop: 'totalDistance', length: 3, condition: ['flags', 4] },
  { prop: 'resistanceLevel', length: 2, signed: true, condition: ['flags', 5] },
  { prop: 'instantaneousPower', length: 2, signed: true, condition: ['flags', 6] },
  { prop: 'averagePower', length: 2, signed: true, condition: ['flags', 7] },
  { prop: 'totalEnergy', condition: ['flags', 8], transform: onlyWith((_, bytes) => bytes.length >= 5, 2) },
  ...energyBlock.map((prop, i): FieldDefinition => ({ prop, condition: ['flags', 8], transform: onlyWith(hasEnergy, 2 - i) })),
  { prop: 'heartRate', condition: ['flags', 9], transform: onlyWith((record) => !record.flags[8] || hasEnergy(record), 1) },
]

/** Range of a trainer's resistance levels or watts: lowest, highest, step. Some trainers send one byte for each number instead of two. */
export const range: readonly FieldDefinition[] = ['minimum', 'maximum', 'minimumIncrement'].map((prop, i) => ({
  prop,
  // Before the three numbers, 3, 2 and 1 bytes remain in the short form but 6, 4 and 2 in the long
  // one. These differ at each step, so every field can decide without knowing the others.
  transform(_, bytes) {
    // Some trainers use one byte for each number of the range, others two. The number of remaining bytes shows which.
    const length = bytes.length === 3 - i ? 1 : 2
    // Only two-byte limits are signed: f6 ff is -10, but a one-byte maximum of c8 must be 200, not
    // -56. The increment is unsigned in both forms.
    return [readLittleEndian(bytes.subarray(0, length), length === 2 && i < 2), length]
  },
}))

/**
 * A message without its parameter still yields the property, with the value 0: the single byte ff
 * gives controlPermissionLost 0. Check for undefined, not for truth, to see whether the event
 * occurred.
 */
const statusOf = (key: number, prop: string, length: number, coefficient = 1, signed = false): FieldDefinition => ({
  prop,
  length,
  coefficient,
  signed,
  discriminator: ['key', key],
})

/**
 * The order of the names is the order of the values in the message. For 0f 01 00 02 00 the FatBurn
 * zone gets 1 and the Fitness zone 2. The group needs no length, as its fields add up their own.
 */
const zones = (key: number, count: string, ...names: readonly string[]): FieldDefinition => ({
  prop: `targetedTimeIn${count}HeartRateZonesChanged`,
  discriminator: ['key', key],
  fields: names.map((name) => ({ prop: `targetedTimeIn${name}Zone`, length: 2 })),
})

/**
 * The key must come first, since the other entries compare with it. Their codes are all different,
 * so at most one of them is decoded, and an unknown code leaves just the key.
 */
export const machineStatus: readonly FieldDefinition[] = [
  { prop: 'key', length: 1 },
  statusOf(status.Reset, 'reset', 1),
  {
    prop: 'stoppedOrPausedByUser',
    discriminator: ['key', status.StoppedOrPausedByUser],
    // A parameter other than 1 or 2, or a missing one, becomes undefined, though one byte still
    // counts as used.
    transform: (_, bytes) => [Object.values(FtmsStatusCodes.StopOrPauseProcedure).find((procedure) => procedure === bytes[0]), 1],
  },
  statusOf(status.StoppedBySafetyKey, 'stoppedBySafetyKey', 1),
  statusOf(status.StartedOrResumedByUser, 'startedOrResumedByUser', 1),
  statusOf(status.TargetSpeedChanged, 'targetSpeedChanged', 2, 0.01),
  statusOf(status.TargetInclineChanged, 'targetInclineChanged', 2, 0.1, true),
  statusOf(status.TargetResistanceLevelChanged, 'targetResistanceLevelChanged', 1, 0.1),
  statusOf(status.TargetPowerChanged, 'targetPowerChanged', 2, 1, true),
  statusOf(status.TargetHeartRateChanged, 'targetHeartRateChanged', 1),
  statusOf(status.TargetedExpendedEnergyChanged, 'targetedExpendedEnergyChanged', 2),
  statusOf(status.TargetedNumberOfStepsChanged, 'targetedNumberOfStepsChanged', 2),
  statusOf(status.TargetedNumberOfStridesChanged, 'targetedNumberOfStridesChanged', 2),
  statusOf(status.TargetedDistanceChanged, 'targetedDistanceChanged', 3),
  statusOf(status.TargetedTrainingTimeChanged, 'targetedTrainingTimeChanged', 2),
  zones(status.TargetedTimeInTwoHeartRateZonesChanged, 'Two', 'FatBurn', 'Fitness'),
  zones(status.TargetedTimeInThreeHeartRateZonesChanged, 'Three', 'Light', 'Moderate', 'Hard'),
  zones(status.TargetedTimeInFiveHeartRateZonesChanged, 'Five', 'VeryLight', 'Light', 'Moderate', 'Hard', 'Maximum'),
  {
    prop: 'indoorBikeSimulationParametersChanged',
    discriminator: ['key', status.IndoorBikeSimulationParametersChanged],
    // Decoded by hand because these values are rounded, which coefficient doesn't do. The bytes e8
    // 03 90 01 28 33 give 1000 * 0.001 = 1, 400 * 0.01 = 4, 40 * 0.0001 = 0.004 and 51 * 0.01 =
    // 0.51.
    transform(_, bytes) {
      const windSpeed = roundToDigits(sixteenBits(bytes, 0, true) * 0.001, 3)
      const grade = roundToDigits(sixteenBits(bytes, 2, true) * 0.01, 2)
      // Without the fallback a missing byte would turn the result into NaN.
      const crr = roundToDigits((bytes[4] ?? 0) * 0.0001, 4)
      const cw = roundToDigits((bytes[5] ?? 0) * 0.01, 2)
      // Two signed 16-bit numbers and two single bytes make 6.
      return [{ windSpeed, grade, crr, cw }, 6]
    },
  },
  statusOf(status.WheelCircumferenceChanged, 'wheelCircumferenceChanged', 2, 0.1),
  {
    prop: 'spindown',
    discriminator: ['key', status.SpinDownStatus],
    fields: [
      { prop: 'status', length: 1 },
      { prop: 'time', length: 2, coefficient: 0.001 },
    ],
  },
  statusOf(status.TargetedCadenceChanged, 'targetedCadenceChanged', 2, 0.5),
  statusOf(status.ControlPermissionLost, 'controlPermissionLost', 1),
]
