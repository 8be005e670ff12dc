/*
 * English wording of the sign-in window, keyed by short names that the page and its view model
 * pass to `translate` or `InlineElementText`.
 */
import { defineMessages } from '../../../members/locale/catalog'

/**
 * The numbered tags in `forgot` refer to positions in the `components` array of the page: `<0>` is
 * the username link, `<1>` the password link. Changing one order without the other would swap the
 * links. The no-break spaces keep "or" on one line with the words beside it.
 */
export const messages = defineMessages({
  username: 'Username/Email',
  usernamePlaceholder: 'Enter your username or email',
  password: 'Password',
  passwordPlaceholder: 'Enter your password',
  logIn: 'Log In',
  forgot: 'Forgot <0>Username</0>\u00a0or\u00a0<1>Password</1>',
  notAMember: 'Not a member yet?',
  signUp: 'Sign Up Now',
  version: 'Version',
  noInternet: 'No Internet - Please connect to the internet.',
  refused: 'The username or password you entered is incorrect. Please try again.',
  unsupportedPassword: 'Your password has characters that are not supported. Please change it on our website.',
  serviceNotFound: 'The sign-in service could not be found. Please try again later.',
  serverError: 'The server has a problem at the moment. Please try again later.',
  failed: 'Something went wrong, please try again.',
  notOpened: 'GlimmerFenn could not open. Please log in again, or restart it.',
  signingIn: 'Signing You In',
  updatingCareer: 'Updating Your Career',
  settingUpCalendar: 'Setting Up Your Calendar',
  unsupportedSystem: 'Unsupported Operating System',
  unsupportedSystemText:
    'This app no longer supports Yosemite on Mac. Please update to the latest version of macOS in order to continue using GlimmerFenn.',
  gotIt: 'Got it!',
})
