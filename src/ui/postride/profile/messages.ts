import { defineMessages } from '../../../members/locale/catalog'

export const messages = defineMessages({
  verifyHeading: 'Please Verify Your Date of Birth and Weight',
  verifyText: 'For accurate results, AI FTP Estimate needs your date of birth and weight. Please confirm they’re entered correctly below.',
  notShared: 'Your personal information will not be shared with third parties.',
  dateOfBirth: 'Date of Birth',
  kilograms: 'Weight (kg)',
  pounds: 'Weight (lbs)',
  next: 'Next',
  savedHere: 'Data Synced Locally',
  savedHereText: 'Please connect to the internet to reflect this change on the web and other apps',
  gotIt: 'Got it!',
  changeFtp: 'Manually Change FTP?',
  changeFtpText: 'To optimize training, FTP increases adjust your Rider Levels downward. Levels aren’t affected by FTP decreases.',
  cancel: 'Cancel',
  updateFtp: 'Update FTP',
})

/** Messages about invalid fields. */
export const faults = defineMessages({
  kilograms: 'Weight must be between {min, number} and {max, number} kg',
  pounds: 'Weight must be between {min, number} and {max, number} lbs',
  tooYoung: 'You must be at least 13 years old to use AI FTP',
  weight: 'Weight must be between 1 - 1000',
  ftp: 'FTP must be between 1 - 1000',
  firstName: 'Must enter a First Name',
  lastName: 'Must enter a Last Name',
  genderText: 'Gender Identity is required for your current Gender selection.',
  dateOfBirth: 'Date of Birth must be a valid date',
})
