import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  // Texts of the chart
  position: 'Position in Workout',
  backToRide: 'Back to Where You Stopped',

  loading: 'Loading Workout',

  power: 'Power',
  target: 'Target',
  intervalTime: 'Interval Time',
  interval: 'Interval',
  workoutTime: 'Workout Time',
  workout: 'Workout',
  heartRate: 'Heart Rate',
  heart: 'Heart',
  shortHeartRate: 'HR',
  hiddenHeartRate: 'HR (Hidden)',
  cadence: 'Cadence',

  areYouSure: 'Are you sure?',
  overwriteText: 'Rewinding your workout will overwrite this section with new ride data.',
  continue: 'Continue',
  rewindWorkout: 'Rewind Workout?',
  rewindText: 'Are you sure you want to rewind your workout and overwrite your current data?',
  rewind: 'Rewind',
  cancel: 'Cancel',
  welcome: 'Welcome',
  welcomeText:
    "We noticed you're new to GlimmerFenn. Before starting your first workout, let's pair your devices and assess your current fitness level.",
  pairDevices: 'Pair Devices',
  continueToWorkout: 'Continue to Workout',

  ridePaused: 'Ride Paused',
  returnToWorkout: 'Return to Workout',

  start: 'Start Workout',
  resume: 'Resume Workout',
  pause: 'Pause Workout',
  pedalToStart: 'Pedal to Start',
  pedalToResume: 'Pedal to Resume',
  closeWorkout: 'Close Workout',
  endWorkout: 'End Workout',
  leaveWorkout: 'Leave Workout',
  endTest: 'End Test',

  intensity: 'Intensity',
  changeIntensity: 'Change Intensity',
  pressKeys: 'Press <0/> or <1/>',
  paired: '{count} Paired',
  noDevices: 'No Devices Found',
  trainerMode: 'Trainer Mode',
  selectTrainerMode: 'Select Trainer Mode',
  resistanceLevel: 'Resistance Level',
  standardLevel: 'Standard Level',
  minutes: '{count} Min',
  undo: 'Undo',
  extendInterval: 'Select below to extend interval',
  endsAt: 'Ends at {end}',
  minimalMode: 'Minimal Mode',
  normalMode: 'Normal Mode',

  more: 'More',
  devices: 'Devices',
  workoutDetails: 'Workout Details',
  settings: 'Settings',
  close: 'Close',

  intervalCompleted: 'Interval Completed',
  time: 'Time',
  stats: 'Stats',
  betterFtp: 'Higher than before',
})

/** Short labels for figures of a ride, with at most 9 letters. "INT" is short for interval, "POW" for power, and "CAD" for cadence. */
export const statNames = defineMessages({
  liveFtp: 'LIVE FTP',
  intervalPower: 'INT POW',
  intervalHeartRate: 'INT HR',
  hiddenHeartRate: 'INT HR (Hidden)',
  intervalCadence: 'INT CAD',
  totalKilojoules: 'TOTAL KJ',
  averagePower: 'AVG POW',
})
