import { readLittleEndian } from '../bytes'
import type { BitDefinition, FieldDefinition } from './layout'

// How to decode the values of standard Bluetooth sensors. Times are converted to seconds.

const flag = (prop: string): BitDefinition => ({ prop })

/** Fields of a heart rate sensor's message: beats per minute, and the times between beats in milliseconds. */
export const heartRateMeasurement: readonly FieldDefinition[] = [
  { prop: 'flags', length: 1, bitField: [{}, { prop: 'sensorContactStatus', size: 2 }, {}, {}] },
  { prop: 'value', length: 1, condition: ['flags', 0, false] },
  { prop: 'value', length: 2, condition: ['flags', 0] },
  { prop: 'energyExpended', length: 2, condition: ['flags', 2] },
  {
    prop: 'rrIntervals',
    condition: ['flags', 3],
    transform(_, bytes) {
      const count = Math.floor(bytes.length / 2)
      const interval = (_: unknown, i: number) => Math.round((1000 * readLittleEndian(bytes.subarray(2 * i, 2 * i + 2))) / 1024)
      return [Array.from({ length: count }, interval), 2 * count]
    },
  },
]

const wheelRevolutionData = (stepsPerSecond: number, bit: number): FieldDefinition => ({
  prop: 'wheelRevolutionData',
  condition: ['flags', bit],
  fields: [
    { prop: 'cumulativeWheelRevolutions', length: 4 },
    { prop: 'lastWheelEventTime', length: 2, coefficient: 1 / stepsPerSecond },
  ],
})

const crankRevolutionData = (bit: number): FieldDefinition => ({
  prop: 'crankRevolutionData',
  condition: ['flags', bit],
  fields: [
    { prop: 'cumulativeCrankRevolutions', length: 2 },
    { prop: 'lastCrankEventTime', length: 2, coefficient: 1 / 1024 },
  ],
})

export const cscMeasurement: readonly FieldDefinition[] = [
  { prop: 'flags', length: 1, bitField: [{}, {}] },
  wheelRevolutionData(1024, 0),
  crankRevolutionData(1),
]

const extremes = (of: 'ForceMagnitude' | 'TorqueMagnitude', coefficient: number): readonly FieldDefinition[] => [
  { prop: `maximum${of}`, length: 2, signed: true, coefficient },
  { prop: `minimum${of}`, length: 2, signed: true, coefficient },
]

export const cyclingPowerMeasurement: readonly FieldDefinition[] = [
  {
    prop: 'flags',
    length: 2,
    bitField: [
      {},
      {
        prop: 'pedalPowerBalanceReference',
        enumerations: [
          [0, 'Unknown'],
          [1, 'Left'],
        ],
      },
      {},
      {
        prop: 'accumulatedTorqueSource',
        enumerations: [
          [0, 'Wheel Based'],
          [1, 'Crank Based'],
        ],
      },
      ...Array.from({ length: 8 }, () => ({})),
    ],
  },
  { prop: 'instantaneousPower', length: 2, signed: true },
  { prop: 'pedalPowerBalance', length: 1, coefficient: 1 / 2, condition: ['flags', 0] },
  { prop: 'accumulatedTorque', length: 2, coefficient: 1 / 32, condition: ['flags', 2] },
  wheelRevolutionData(2048, 4),
  crankRevolutionData(5),
  { prop: 'extremeForceMagnitudes', condition: ['flags', 6], fields: extremes('ForceMagnitude', 1) },
  { prop: 'extremeTorqueMagnitudes', condition: ['flags', 7], fields: extremes('TorqueMagnitude', 1 / 32) },
  {
    prop: 'extremeAngles',
    condition: ['flags', 8],
    concat: true,
    fields: [
      { prop: 'maximumAngle', length: 1.5 },
      { prop: 'minimumAngle', length: 1.5 },
    ],
  },
  { prop: 'topDeadSpotAngle', length: 2, condition: ['flags', 9] },
  { prop: 'bottomDeadSpotAngle', length: 2, condition: ['flags', 10] },
  // Converts kilojoules to joules.
  { prop: 'accumulatedEnergy', length: 2, coefficient: 1000, condition: ['flags', 11] },
]

export const cyclingPowerFeature: readonly FieldDefinition[] = [
  {
    prop: 'cyclingPowerFeature',
    length: 4,
    bitField: [
      flag('pedalPowerBalanceSupported'),
      flag('accumulatedTorqueSupported'),
      flag('wheelRevolutionDataSupported'),
      flag('crankRevolutionDataSupported'),
      flag('extremeMagnitudesSupported'),
      flag('extremeAnglesSupported'),
      flag('topAndBottomDeadSpotAnglesSupported'),
      flag('accumulatedEnergySupported'),
      flag('offsetCompensationIndicatorSupported'),
      flag('offsetCompensationSupported'),
      flag('cyclingPowerMeasurementCharacteristicContentMaskingSupported'),
      flag('multipleSensorLocationsSupported'),
      flag('crankLengthAdjustmentSupported'),
      flag('chainLengthAdjustmentSupported'),
      flag('chainWeightAdjustmentSupported'),
      flag('spanLengthAdjustmentSupported'),
      {
        prop: 'sensorMeasurementContext',
        enumerations: [
          [0, 'Force based'],
          [1, 'Torque based'],
        ],
      },
      flag('instantaneousMeasurementDirectionSupported'),
      flag('factoryCalibrationDateSupported'),
      flag('enhancedOffsetCompensationSupported'),
      {
        prop: 'distributeSystemSupport',
        size: 2,
        enumerations: [
          [0, 'Unspecified (legacy sensor)'],
          [1, 'Not for use in a distributed system'],
          [2, 'Can be used in a distributed system'],
          [3, 'RFU'],
        ],
      },
    ],
  },
]

/** Battery level in percent. */
export const batteryLevel: readonly FieldDefinition[] = [{ prop: 'batteryLevel', fields: [{ prop: 'level', length: 1 }] }]

export const centralAddressResolution: readonly FieldDefinition[] = [
  {
    prop: 'centralAddressResolutionSupport',
    length: 1,
    enumerations: [
      [0, 'address resolution is not supported in this device'],
      [1, 'address resolution is supported in this device'],
    ],
  },
]
