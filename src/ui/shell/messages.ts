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
  backupFailed: 'Your data could not be backed up, so nothing was cleared. {reason}',
  beta: 'Beta',
  aiTitle: 'Announcing GlimmerFenn AI',
  aiText:
    'Picking the right workout is easier than ever with new GlimmerFenn AI. It analyzes and optimizes every workout that you choose, ensuring a perfect match to your fitness.',
  enableAi: 'Enable GlimmerFenn AI',
  declineAi: 'Do Not Use GlimmerFenn AI',
  goBack: 'Go back',
})
