/** The kinds of sensor. `Wattloom` is power estimated from speed. */
export enum SensorType {
  None = 0,
  Cadence = 1,
  HeartRate = 2,
  Power = 3,
  Speed = 4,
  SpeedCadence = 5,
  Trainer = 6,
  Wattloom = 7,
}

export enum TrainerMode {
  Ftp = 0,
  Erg = 1,
  Resistance = 2,
  Standard = 3,
  Sim = 4,
}

/** The resistance level of an indoor trainer in its standard mode. */
export enum StandardLevel {
  None = 0,
  One = 1,
  Two = 2,
  Three = 3,
  Four = 4,
  Five = 5,
  Six = 6,
  Seven = 7,
  Eight = 8,
  Nine = 9,
}

/** How an indoor trainer's power is matched to the readings of a power meter. */
export enum PowerMatchMode {
  Disable = 0,
  Auto = 1,
  Manual = 2,
  AutoV2 = 3,
}

export enum AutoZeroStatus {
  Off = 0,
  On = 1,
  NotSupported = 255,
}

/** Where a device's name came from; a higher number is a more specific source. */
export enum DeviceNamePriority {
  Original = 0,
  ManufacturerBased = 100,
  ModelAndManufacturerBased = 200,
}
