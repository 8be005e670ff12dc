import { TrainerMode } from '../../../enums/devices'
import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  // Devices page
  devicesFound: '{count, plural, one {# Device Found} other {# Devices Found}}',
  noDevicesFound: 'No Devices Found',
  noSignal: 'No Wireless Signal Detected',
  noSignalText: 'Ensure that Bluetooth or ANT+ is turned on to pair your devices.',
  devices: 'Devices',
  searching: 'Searching for Devices',
  searchingText: 'Double check your devices are powered on, woken up and within range to pair.',

  helpQuestion: "Can't find your device?",
  getHelp: 'Get Help.',

  // Bluetooth and ANT+
  bluetooth: 'Bluetooth',
  bluetoothOn: 'Bluetooth On',
  bluetoothOff: 'Bluetooth Off',
  bluetoothConnected: 'Bluetooth Connected',
  connectingBluetooth: 'Connecting Bluetooth',
  bluetoothText: 'Bluetooth devices require a computer that has Bluetooth 4.0',
  ant: 'ANT+',
  antOn: 'ANT+ On',
  antOff: 'ANT+ Off',
  antConnected: 'ANT+ Connected',
  connectingAnt: 'Connecting ANT+',
  antText: 'To pair your ANT+ devices with the GlimmerFenn Desktop app you will need an ANT+ dongle.',
  learnMore: 'Learn More',

  // Power from speed
  wattloomText: 'Train with power using just a speed sensor and indoor trainer to calculate power.',
  speedSensorRequired: 'Speed sensor required.',
  enableWattloom: 'Enable Wattloom',
  trainerManufacturer: 'Trainer Manufacturer',
  selectManufacturer: 'Select Manufacturer',
  trainerModel: 'Trainer Model',
  selectModel: 'Select Model',
  resistance: 'Resistance',
  selectResistance: 'Select Resistance',
  save: 'Save',
  make: 'Make',
  model: 'Model',
  watts: 'Watts',
  wattloomSettings: 'Wattloom Settings',
  turnOn: 'Turn On',
  wattloomUnavailable: 'Unavailable with power device paired.',
  deviceHelp: 'Device Help',
  bestPractices: 'Best Practices',

  // Types of devices
  controller: 'Controller',
  heartRateMonitor: 'Heart Rate Monitor',
  smartTrainer: 'Smart Trainer',
  powerMeter: 'Power Meter',
  speedSensor: 'Speed Sensor',
  cadenceSensor: 'Cadence Sensor',
  speedCadenceSensor: 'Speed Cadence Sensor',
  settingsOf: 'Device Settings: {name}',
  pairDevice: 'Pair Device',
  pairingDevice: 'Pairing Device',
  devicePaired: 'Device Paired',
  paired: 'Paired',
  disconnecting: 'Disconnecting...',
  cancel: 'Cancel',

  // Settings of a device
  deviceSettings: 'Device Settings',
  forgetDevice: 'Forget Device',
  edit: 'Edit',
  deviceName: 'Device Name',
  saveChange: 'Save Change',
  useCadenceOnly: 'Use Cadence Only',

  // Trainer modes
  trainerMode: 'Trainer Mode',
  trainerModes:
    'Electronic trainers can be used in three different modes. GlimmerFenn will automatically display the modes that are supported by your trainer.',
  aboutErg: '<0>Erg Mode:</0> Control the resistance of your trainer to automatically hold you to power targets.',
  aboutResistance: '<0>Resistance Mode:</0> Set your trainer to a constant resistance that does not change as you increase your speed.',
  aboutStandard: '<0>Standard Mode:</0> Set your trainer to increase resistance as you increase your speed.',
  learnAboutTrainerModes: 'Learn more about Electronic Trainer Modes',
  resistanceLevel: 'Resistance Level',
  standardLevel: 'Standard Level',

  // Power match
  powerMatch: 'Power match',
  aboutPowerMatch: 'About Power match',
  powerMatchText:
    'Use power readings from your power meter to automatically control the resistance of your electronic trainer. Additionally, you can manually adjust the power data on your electronic trainer to more accurately measure your power while you train.',
  newPowerMatch: 'New',
  legacyPowerMatch: 'Legacy',
  manualPowerMatch: 'Manual',
  disablePowerMatch: 'Disable',
  offset: 'Offset',
  offsetError: 'Offset must be a number between {MIN_OFFSET} and {MAX_OFFSET}',
  showAdvancedSettings: 'Show Advanced Settings',
  hideAdvancedSettings: 'Hide Advanced Settings',
  sensitivity: 'Sensitivity',
  sensitivityText:
    'The Sensitivity setting modifies the timing between your power meter and smart trainer. Based on your equipment and preferences, you can customize this setting to adjust how aggressively the trainer changes resistance.',
  sensitivityAdvice:
    '.5 is the default and will work in most situations. Increase the setting if Power match does not react fast enough. Decrease the setting if Power match overshoots your targets.',
})

/** Names of the trainer's modes, which decide how it brakes. */
export const trainerModeNames: Partial<Record<TrainerMode, string>> = defineMessages({
  [TrainerMode.Erg]: 'Erg',
  [TrainerMode.Resistance]: 'Resistance',
  [TrainerMode.Standard]: 'Standard',
})
