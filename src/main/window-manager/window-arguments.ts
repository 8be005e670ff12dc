import { forcedUiDirection } from '../../core/command-line'
import { app } from '../../platform/main/app'

/** Command-line arguments for the program of each window, which finds them in `machine.args`. */
export const windowArguments = () => [`--document-dir=${documentDirection()}`]

const writtenFromRight = ['ar', 'he', 'fa', 'ur', 'yi', 'ps', 'sd', 'ckb', 'ug']

/**
 * Whether texts in all windows run from left to right or from right to left. That follows the system's language, unless the command line
 * asks for "ltr" or "rtl".
 */
export function documentDirection(forced = forcedUiDirection(), locale = app.locale()): 'ltr' | 'rtl' {
  if (forced === 'ltr' || forced === 'rtl') {
    console.log(`>> Forcing document dir to ${forced} based on command line switch`)
    return forced
  }
  console.log('>> No command line switch forcing document dir, determining based on app locale')
  const direction = writtenFromRight.includes(locale.split('-')[0]!) ? 'rtl' : 'ltr'
  console.log(`Determined document dir to be ${direction}, based on app locale ${locale}`)
  return direction
}
