import { defineMessages } from '../../../../members/locale/catalog'

export const messages = defineMessages({
  deviceHelp: 'Device Help',
  bestPractices: 'Best Practices',
  pairingHelp: 'Pairing Help',
  noContent: 'Could not find content.',
  contactSupport: 'Still having troubles? <0>Contact Support</0>',
  back: 'Back',

  // Types of devices
  connectivityHelp: 'Device Connectivity Help',
  selectDeviceType: 'Select Device Type',
  heartRateMonitors: 'Heart Rate Monitors',
  powerMeters: 'Power Meters',
  smartTrainers: 'Smart Trainers',
  speedCadenceSensors: 'Speed & Cadence Sensors',
  wattloom: 'Wattloom',

  // List of devices
  search: 'Search',
  typeSearchHere: 'Type Search Here',
  listedByName: 'Listed A-Z',
  notListed: 'Not Seeing Your Device?',
  tryGeneralHelp: 'We recommend trying these common <0/>pairing solutions for {0}.',
  generalPairingHelp: 'General Pairing Help',
})
