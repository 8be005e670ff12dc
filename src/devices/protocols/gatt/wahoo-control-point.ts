import { readLittleEndian, toHexString } from '../bytes'
import type { FieldDefinition } from './layout'

// Commands and responses of trainers that use Wahoo's protocol, which extends the standard Bluetooth service for cycling power.

export enum WahooControlPointOpCode {
  Response = 0x00,
  /** First byte of every response. */
  Reserved02 = 0x01,
  TrainerSetResistanceMode = 0x40,
  TrainerSetStandardMode = 0x41,
  TrainerSetErgMode = 0x42,
  TrainerInitSpindown = 0x49,
  TrainerSpindownResult = 0x5a,
}

export const wahooControlPoint: readonly FieldDefinition[] = [
  { prop: 'key', length: 1 },
  {
    prop: 'response',
    discriminator: ['key', WahooControlPointOpCode.Reserved02],
    transform(_, bytes) {
      const parameter = bytes.subarray(3)
      const response = { key: bytes[0] ?? 0, success: readLittleEndian(bytes.subarray(1, 3)) === 1 }
      return [parameter.length > 0 ? { ...response, parameter, _parameter: toHexString(parameter) } : response, bytes.length]
    },
  },
  {
    prop: 'event',
    discriminator: ['key', WahooControlPointOpCode.TrainerSpindownResult],
    fields: [
      { prop: 'time', length: 2, coefficient: 0.001 },
      { prop: 'temperature', length: 2, coefficient: 0.01, offset: -300 },
      { prop: 'offset', length: 2 },
    ],
  },
]
