import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  cancel: 'Cancel',
  resume: 'Resume',
  endTest: 'End Test',
  pedalToStart: 'Pedal to Start',
  pedalToResume: 'Pedal to Resume',

  started: 'Workout Started',
  paused: 'Workout Paused',

  endWorkout: 'End Workout',
  endWorkoutText: 'Are you sure you want to end your workout? Save your progress or discard your current effort.',
  saveAndClose: 'Save & Close',
  discardAndClose: 'Discard & Close',
  discardRide: 'Discard ride',
  discardRideText: 'Are you sure you want to discard this ride? This action cannot be undone.',
  discard: 'Discard',
  areYouSure: 'Are you sure?',
  notStored: "Your ride isn't saved yet. Please leave GlimmerFenn open until it is. If the disk is full, make some room.",
  stillProcessing:
    "GlimmerFenn is still processing your last ride. Please leave it open until that's done. If the disk is full, make some room.",
  close: 'Close',

  noPower: 'No Power Data',
  noPowerText:
    'You currently have no devices paired that provide power data. You can pair new devices and check device connections in Devices.',
  noPowerTextForPlans:
    "You currently have no devices paired that provide power data. Indoor workouts without power aren't taken into account by Plan Adaptation.",
  goToDevices: 'Go to Devices',

  rampTest: 'Assess Your Fitness',
  rampTestText:
    'The Ramp Test assesses your Functional Threshold Power (FTP) to set a baseline for your training. Follow the target power as closely as possible until you can’t sustain the effort, then stop pedaling to receive your FTP. Good luck!',
  beginTest: 'Begin Test',
  finishedTesting: 'Finished Testing?',
  finishedTestingText:
    "If you've reached your limit and are ready to complete the test, simply click End Test below and your new FTP will be calculated.",
  noFtp: 'Unable to calculate FTP',
  noFtpText: 'We were unable to calculate a valid FTP. Would you like to continue the test or discard?',
  continueTest: 'Continue',
  cooldown: "Let's Cooldown",
  cooldownText:
    "Congrats on completing the Ramp Test! After an effort like that, it's recommended to spin out any fatigue by performing a short cooldown.",
  startCooldown: 'Start Cooldown',
  finishedCooldown: 'Finished Cooling Down?',
  finishedCooldownText: 'Feel accomplished at the work you put in today. Well done today.',
  endCooldown: 'End Cooldown',
  ftpNotSaved: "Your new FTP of {ftp} W couldn't be saved. Please enter it in your profile.",
})
