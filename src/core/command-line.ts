import { beforeLink } from '../platform/links'

/** What a switch is set to: nothing when it isn't there, an empty text when it has no value. */
export function commandLineValue(name: string, argv: readonly string[] = process.argv): string | undefined {
  const found = beforeLink(argv).find((argument) => argument.includes(`--${name}`))
  if (found === undefined) return
  const parts = found.split('=')
  return parts.length === 2 ? parts[1] : ''
}

/** Where the application keeps its data instead of in the user's folder. A path may hold any character, also "=". */
export function dataDirectoryOverride(argv: readonly string[] = process.argv): string | undefined {
  const name = '--GF-data-dir='
  const found = beforeLink(argv).find((argument) => argument.startsWith(name))
  return found?.slice(name.length) || undefined
}

/** Screens are laid out from left to right unless the command line says otherwise. */
export const forcedUiDirection = (argv?: readonly string[]) => commandLineValue('force-ui-direction', argv) ?? 'ltr'
