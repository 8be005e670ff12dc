import { beforeLink } from '../platform/main/links'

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

/** The page that developers of the web application want in place of all windows. Fails when it's none that can be shown. */
export function webShellAddress(argv: readonly string[] = process.argv): string | undefined {
  const switches = beforeLink(argv)
  const place = switches.findIndex((argument) => /^--web-shell(=|$)/.test(argument))
  if (place < 0) return
  const [name, value = switches[place + 1]] = switches[place]!.split(/=(.*)/s)
  if (/^https?:\/\//i.test(value ?? '') && URL.canParse(value!)) return value
  throw new Error(`${name} needs the address of a page, like ${name}=http://localhost:5173. It got ${value ? `"${value}"` : 'none'}.`)
}

/** Screens are laid out from left to right unless the command line says otherwise. */
export const forcedUiDirection = (argv?: readonly string[]) => commandLineValue('force-ui-direction', argv) ?? 'ltr'
