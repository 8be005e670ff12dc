import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  // The page
  devicesFound: '{count, plural, one {# Device Found} other {# Devices Found}}',
  noDevicesFound: 'No Devices Found',
  noSignal: 'No Wireless Signal Detected',
  noSignalText: 'Ensure that Bluetooth or ANT+ is turned on to pair your devices.',
  searching: 'Searching for Devices',
  searchingText: 'Double check your devices are powered on, woken up and within range to pair.',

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

  // Devices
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
  disconnecting: 'Disconnecting...',
  cancel: 'Cancel',

  // One device's settings
  deviceSettings: 'Device Settings',
  forgetDevice: 'Forget Device',
})
