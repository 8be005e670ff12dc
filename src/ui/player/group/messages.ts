import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  // Microphone and camera
  settings: 'Settings',
  avSettings: 'AV Settings',
  mute: 'Mute Microphone',
  unmute: 'Unmute Microphone',
  pressM: 'Press M',
  voiceOn: 'Voice is on',
  voiceOff: 'Voice is off',
  disableVideo: 'Disable Video',
  enableVideo: 'Enable Video',
  pressV: 'Press V',
  cameraOn: 'Camera is on',
  cameraOff: 'Camera is off',
  on: 'On',
  off: 'Off',
  toggleCode: 'Toggle Workout Code',
  pressC: 'Press C',
  code: 'Code:',
  copy: 'Copy',
  copied: 'Copied',

  // Cards of other riders
  power: 'Power',
  percentFtp: '% FTP',
  wattsPerKilogram: 'Watts/kg',
  heartRate: 'HR',
  /** Label for the cadence. There's room for five letters. */
  cadence: 'CAD',
  host: 'Host',
  more: 'More',
  muteRider: 'Mute',
  turnOffVideo: 'Turn Off Video',
  removeAthlete: 'Remove Athlete',
  reportAthlete: 'Report Athlete',
  microphoneOff: 'Microphone is off',
  duplicateStream: 'Duplicate Stream',
  reportText: 'Tell us why are you reporting {reportedUsername}.',
  reason: 'Reason',
  reasonPlaceholder: 'Why you are reporting this athlete?',
  cancel: 'Cancel',
  report: 'Report',
  waiting: 'Waiting for Other Riders',
  waitingText:
    'Once everyone has joined, the host will press the start button to begin and can pause the workout for the entire group. You can adjust the intensity individually.',
  needHelp: 'Need help? Learn more about <0/>.',
  groupWorkouts: 'Group Workouts',

  // Actions of the host
  microphoneDisabled: 'Your microphone has been disabled by the host.',
  cameraDisabled: 'Your camera has been disabled by the host.',
  turnOnCamera: 'Turn On Camera',
  removed: 'The Host Has Removed You From The Group',
  removedText: 'You can continue as a normal GlimmerFenn workout from where you left off.',
  continue: 'Continue',
  endWorkout: 'End Workout',

  // Group ramp test
  welcome: 'Welcome to the Group Ramp Test',
  welcomeText:
    'The Ramp Test is designed to estimate your Functional Threshold Power (FTP) accurately. During the Group Ramp Test, match your power to the target and push yourself until you can’t pedal any longer.',
  gotIt: 'Ok, Got It!',
  shareFtp: 'Share FTP With Others?',
  shareFtpText:
    'During a Group Ramp Test, you can share live FTP results as well as your final FTP and watts/kg. You can change this later in the settings menu.',
  letView: 'Let other athletes view my FTP in this workout.',
  goToWorkout: 'Go To Workout',

  // Creating and joining a room
  create: 'Create Group Workout',
  notSupported: 'Test, Custom, and Outside Workouts are currently not supported for Group Workouts.',
  createTitle: 'Create a Group Workout',
  shareCode: 'Share the code with your friends, then continue to the workout.',
  workoutCode: 'Workout Code',
  copyCode: 'Copy Code',
  continueToWorkout: 'Continue to Workout',
  ageVerification: 'Age Verification',
  ageText: 'By law we are required to ensure all athletes using Group Workouts are of age. Please confirm your date of birth.',
  dateOfBirth: 'Date of Birth',
  verifyAge: 'Verify Age',
  mistake: 'If this is a mistake, please <0><1>contact support</1></0>',
  close: 'Close',
  unableToConnect: 'Unable to Connect',
  blocked:
    'It looks like your network settings are preventing you from joining the Group Workout. A VPN or software firewall, like Windows Defender, is blocking your connection. For help with changing your firewall settings please visit:',
  connectionArticle: 'Connection Problems when Joining a Group Workout',
})
