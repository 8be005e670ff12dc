import { defineMessages } from '../../members/locale/catalog'

export const messages = defineMessages({
  close: 'Close',
  resumeTitle: 'Resume Workout?',
  resumeText: 'It looks like there was an issue. Would you like to pick up {name} where you left off?',
  resume: 'Resume',
  welcomeMember: 'Welcome {name}',
  syncComplete: 'Sync Complete',
  welcome: 'Welcome to GlimmerFenn',
  startsHere: 'Your training starts here.',
  getStarted: 'Get Started',
  ridesNotUploaded:
    'Some rides on this computer have not been uploaded yet, so nothing was cleared. Check your connection and try again. Rides of another member are uploaded when they sign in.',
  notClearedOffline:
    'GlimmerFenn is offline, so nothing was cleared. Unsynced changes would be lost, and you could not log in again. Check your connection and try again.',
  changesNotSynced:
    'Some data could not be synced, so nothing was cleared yet. If you clear it anyway, changes since the last sync may be lost.',
  backupFailed:
    'Your data could not be backed up, so nothing was cleared. Make sure that the disk has free space, then restart GlimmerFenn and try again.',
  settingNotSaved: 'Your setting could not be saved. Please try again.',
  beta: 'Beta',
  aiTitle: 'Announcing GlimmerFenn AI',
  aiText:
    'Picking the right workout is easier than ever with new GlimmerFenn AI. It analyzes and optimizes every workout that you choose, ensuring a perfect match to your fitness.',
  enableAi: 'Enable GlimmerFenn AI',
  declineAi: 'Do Not Use GlimmerFenn AI',
  goBack: 'Go back',
})
