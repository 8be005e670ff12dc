import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  support: 'Support',
  troubleshooting: 'Device Troubleshooting',
  troubleshootingText: 'Having trouble pairing a device? Use this tool to troubleshoot issues.',
  contact: 'Contact Support',
  contactText: 'Send an email to get in touch with one of our Customer Support team members.',
  helpCenter: 'Help Center',
  helpCenterText: 'Visit the Help Center to find answers to all of your training setup questions.',
  blog: 'Training Blog',
  blogText: 'Explore the Training Blog to learn training and racing tips from cycling experts.',
  podcastText: 'Listen to the latest episodes of our podcast.',
  whatsNew: "What's New?",
  whatsNewText: 'Browse GlimmerFenn App Release Notes.',
  disclaimer: 'Disclaimer',
  privacyPolicy: 'Privacy Policy',
  refundPolicy: 'Refund Policy',
  terms: 'Terms & Conditions',
  notice: '{years} GlimmerFenn. The names of training load metrics are trademarks of their holder: <0/>.',
  garmin: 'Some activities include data provided by Garmin devices.',

  releaseNotes: 'Release Notes',
  version: 'Version',
  okay: 'Okay, Got It!',

  clearData: 'Clear App Data',
  clearDataText: 'Clear all locally saved app data and send a diagnostic file to GlimmerFenn.',
  aboutClearing:
    "This clears all locally saved app data and sends a diagnostic file to GlimmerFenn support. Workout history will not be affected, but any unsynced workouts will be lost and you'll need to sign back in and re-pair your devices. This may take a few minutes.",
  areYouSure: 'Are you sure you want to clear all app data?',
  onlyIfInstructed: 'Only do this if instructed to by GlimmerFenn support.',
  beforeClearing:
    "Only do this if instructed to by GlimmerFenn support and after verifying all your workouts have completed syncing. Unsynced workouts will be permanently deleted, your app will restart, and you'll need to sign back in and re-pair your devices. This may take a few minutes.",
  backingUp: 'Creating data backup',
  uploading: 'Uploading data backup to GF for analysis: {uploadProgress}%',
  restarting: 'Restarting app and clearing data in {0}...',
  clearAnyway: 'Clear Anyway',
  cancel: 'Cancel',
})
