import { SensorType } from '../../enums/devices'
import type { AntManufacturerRow, DeviceDetailRow, DynamicContentRow, TrainerRow } from '../tables/devices'
import { catalogueDate } from './catalogue-date'

export const antManufacturers: AntManufacturerRow[] = Object.entries({
  CycleOps: 9,
  'ANT+ Simulator': 15,
  Wahoo: 32,
  Bkool: 67,
  Stages: 69,
  Elite: 86,
  Tacx: 89,
  'Other Trainers': 144,
  JetBlack: 293,
}).map(([name, id]) => ({ id, name, updated: catalogueDate }))

type Curve = readonly [a: number, b: number, c: number, d: number]

/**
 * Creates a trainer's database row with its power curve, which converts speed to power: watts = A + B·v + C·v² + D·v³, with v as the
 * wheel's speed in miles per hour.
 */
const trainerRow = (
  id: number,
  parentId: number | null,
  type: number,
  name: string,
  description: string | null,
  curve: Curve,
): TrainerRow => ({
  id,
  coefficientA: curve[0],
  coefficientB: curve[1],
  coefficientC: curve[2],
  coefficientD: curve[3],
  description,
  name,
  parentId,
  sortOrder: id,
  type,
  updated: catalogueDate,
})
const none: Curve = [0, 0, 0, 0]
const make = (id: number, name: string) => trainerRow(id, null, 0, name, null, none)
const model = (id: number, parentId: number, name: string, curve = none) =>
  trainerRow(id, parentId, 1, name, curve === none ? null : name, curve)
const resistance = (id: number, parentId: number, name: string, description: string, curve: Curve) =>
  trainerRow(id, parentId, 2, name, description, curve)

/**
 * Trainers that are driven by the bike's rear wheel, by their type of brake. Riders without a power meter choose theirs, and its power
 * curve converts speed to power.
 */
export const trainers: TrainerRow[] = [
  make(1, 'Fluid Trainers'),
  model(2, 1, 'Fluid Trainer', [0, 3.5, 0, 0.0185]),
  model(3, 1, 'Fluid Trainer with Heavy Flywheel', [0, 4.2, 0, 0.016]),
  make(4, 'Magnetic Trainers'),
  model(5, 4, 'Magnetic Trainer without Lever', [-8, 9.5, 0.05, 0]),
  model(6, 4, 'Magnetic Trainer with Lever'),
  resistance(7, 6, 'Low', 'Magnetic Trainer, Low', [-6, 6.2, 0.04, 0]),
  resistance(8, 6, 'Medium', 'Magnetic Trainer, Medium', [-8, 9.8, 0.05, 0]),
  resistance(9, 6, 'High', 'Magnetic Trainer, High', [-10, 13.6, 0.06, 0]),
  make(10, 'Rollers'),
  model(11, 10, 'Rollers with Small Drums', [0, 5.4, 0.05, 0]),
  model(12, 10, 'Rollers with Large Drums', [0, 3.1, 0.04, 0]),
]

const contents = {
  heartRatePairing: [
    1,
    '<p>Wet the electrodes of the strap and put it on: most sensors wake up only on the skin.</p><ul><li>Close other apps that may hold the sensor over Bluetooth.</li><li>Replace the battery if the sensor still does not appear.</li></ul>',
  ],
  heartRateUse: [2, '<p>Place the strap just below the chest muscles, so tight that it does not slip. Rinse it after each ride.</p>'],
  powerPairing: [
    3,
    '<p>Turn the cranks a few times to wake the power meter up.</p><ul><li>Over Bluetooth it can serve one app at a time: close the others.</li><li>Over ANT+, keep the USB stick within two metres of the bike.</li></ul>',
  ],
  powerUse: [
    4,
    '<p>Calibrate before each ride: let the bike stand for some minutes in the room, put the cranks upright, take your feet off the pedals and press Calibrate.</p>',
  ],
  trainerPairing: [
    5,
    '<p>Plug the trainer in and pedal for a few seconds.</p><ul><li>Disconnect it from phones and bike computers first.</li><li>If it appears twice, choose the entry that can control resistance.</li><li>Unplug it for ten seconds if it does not answer.</li></ul>',
  ],
  trainerUse: [
    6,
    '<p>Ride in a middle gear with a straight chain and keep your cadence even: the trainer sets the resistance. Keep its software up to date.</p>',
  ],
  speedPairing: [
    7,
    '<p>Spin the wheel and turn the cranks, so that the sensor wakes up.</p><ul><li>Check that magnets pass within three millimetres of the sensor.</li><li>Enter the circumference of your wheel in the settings.</li></ul>',
  ],
  speedUse: [
    8,
    '<p>Pump the rear tyre to the same pressure before each ride and press the roller against it in the same way. Only then can two rides be compared.</p>',
  ],
  wattloomPairing: [
    9,
    '<p>Wattloom estimates your power from the speed of your wheel. It needs a speed sensor and a trainer of the list.</p><ul><li>Pair the speed sensor.</li><li>Switch Wattloom on and choose your trainer.</li></ul>',
  ],
  wattloomUse: [
    10,
    '<p>Warm the trainer up for ten minutes: a cold one brakes harder. Tyre pressure and roller pressure should be the same each time.</p>',
  ],
  spinDownUse: [
    11,
    '<p>Do a spindown once a week and after moving the trainer. Ride for ten minutes first, then press Calibrate, speed up and let the wheel run out.</p>',
  ],
  selfCalibratingUse: [
    12,
    '<p>This trainer measures its own resistance and needs no calibration. Let it stand level, and leave its plug in during the ride.</p>',
  ],
} as const

export const dynamicContents: DynamicContentRow[] = Object.values(contents).map(([id, content]) => ({
  id,
  content,
  updated: catalogueDate,
}))

type Help = keyof typeof contents

/**
 * Creates the description of a sensor or trainer. Without a transport, such as Bluetooth, it's the general one of its type, used when no
 * known model fits.
 */
const detail = (
  id: number,
  name: string,
  sensorType: SensorType,
  help: readonly [pairing: Help, use: Help],
  known: Partial<DeviceDetailRow> = {},
): DeviceDetailRow => ({
  id,
  advertisingData: null,
  antManufacturerId: null,
  antModelId: null,
  bestPracticesId: contents[help[1]][0],
  name,
  pairingHelpId: contents[help[0]][0],
  sensorType,
  supportsAnt: known.antModelId !== undefined,
  supportsBluetooth: known.advertisingData !== undefined,
  updated: catalogueDate,
  ...known,
})

/** The descriptions of sensors and trainers. The help pages find the general ones by exactly these names. */
export const deviceDetails: DeviceDetailRow[] = [
  detail(1, 'Heart Rate Monitor', SensorType.HeartRate, ['heartRatePairing', 'heartRateUse']),
  detail(2, 'Power Meter', SensorType.Power, ['powerPairing', 'powerUse']),
  detail(3, 'Smart Trainer', SensorType.Trainer, ['trainerPairing', 'trainerUse']),
  detail(4, 'Speed & Cadence Sensor', SensorType.SpeedCadence, ['speedPairing', 'speedUse']),
  detail(5, 'Wattloom', SensorType.Wattloom, ['wattloomPairing', 'wattloomUse']),
  detail(6, 'Speed Sensor', SensorType.Speed, ['speedPairing', 'speedUse']),
  detail(7, 'Cadence Sensor', SensorType.Cadence, ['speedPairing', 'speedUse']),
  detail(8, 'Wahoo KICKR', SensorType.Trainer, ['trainerPairing', 'spinDownUse'], { advertisingData: 'kickr' }),
  detail(9, 'Tacx Neo', SensorType.Trainer, ['trainerPairing', 'selfCalibratingUse'], {
    advertisingData: 'tacx neo',
    antManufacturerId: 89,
    antModelId: 2800,
  }),
  detail(10, 'Tacx Neo 2', SensorType.Trainer, ['trainerPairing', 'selfCalibratingUse'], {
    advertisingData: 'tacx neo 2',
    antManufacturerId: 89,
    antModelId: 2850,
  }),
  detail(11, 'Tacx Flux', SensorType.Trainer, ['trainerPairing', 'spinDownUse'], {
    advertisingData: 'tacx flux',
    antManufacturerId: 89,
    antModelId: 2900,
  }),
  detail(12, 'Elite Direto', SensorType.Trainer, ['trainerPairing', 'spinDownUse'], { advertisingData: 'direto' }),
]
