import { beforeLink } from '../platform/main/links'

/** Returns the value of a command-line switch: undefined when the switch is absent, an empty text when it has no value. */
export function commandLineValue(name: string, argv: readonly string[] = process.argv): string | undefined {
  const found = beforeLink(argv).find((argument) => argument.includes(`--${name}`))
  if (found === undefined) return
  const parts = found.split('=')
  return parts.length === 2 ? parts[1] : ''
}

/** Returns the data directory that the command line sets instead of the default one. The path may contain any character, also "=". */
export function dataDirectoryOverride(argv: readonly string[] = process.argv): string | undefined {
  const name = '--GF-data-dir='
  const found = beforeLink(argv).find((argument) => argument.startsWith(name))
  return found?.slice(name.length) || undefined
}

/**
 * Returns the address of the web page that the command line sets to replace all windows, for developers of the web application. Throws when
 * the address can't be opened.
 */
export function webShellAddress(argv: readonly string[] = process.argv): string | undefined {
  const switches = beforeLink(argv)
  const place = switches.findIndex((argument) => /^--web-shell(=|$)/.test(argument))
  if (place < 0) return
  const [name, value = switches[place + 1]] = switches[place]!.split(/=(.*)/s)
  if (/^https?:\/\//i.test(value ?? '') && URL.canParse(value!)) return value
  throw new Error(`${name} needs the address of a page, like ${name}=http://localhost:5173. It got ${value ? `"${value}"` : 'none'}.`)
}

/** Returns the reading direction of all screens: "ltr" (left to right) unless the command line sets another. */
export const forcedUiDirection = (argv?: readonly string[]) => commandLineValue('force-ui-direction', argv) ?? 'ltr'
