import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'

/** Windows would open a console for them. */
const run = (program: string, args: string[]) => promisify(execFile)(program, args, { windowsHide: true })

const openers: Partial<Record<NodeJS.Platform, string[]>> = {
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
  darwin: ['open'],
}

/** Opens an address with the system's program for it. */
export async function openExternal(url: string, failsWithin = 3000) {
  const [program = '', ...args] = openers[process.platform] ?? ['xdg-open']
  // Parsed, so that nothing but an address arrives there: no file name, no option.
  const opener = spawn(program, [...args, new URL(url).href], { detached: true, stdio: 'ignore' })
  opener.unref()
  // Some openers last as long as the browser that they start. Failures come at once.
  const [code] = await Promise.race([once(opener, 'exit'), wait(failsWithin, [0], { ref: false })])
  if (code !== 0) throw new Error(`${program} found no program that opens it (code ${code})`)
}

/**
 * The switches of a command line. A link comes last, and any web page can have made it: on Windows a quotation mark in it would turn
 * its end into more arguments. The address that follows on `--web-shell` is its value.
 */
export function beforeLink(argv: readonly string[]): readonly string[] {
  const link = argv.findIndex((argument, place) => /^[a-z][a-z\d+.-]+:/i.test(argument) && argv[place - 1] !== '--web-shell')
  return link < 0 ? argv : argv.slice(0, link)
}

/** From now on the system runs `command`, with the link as its last argument, when a link of this scheme is opened. */
export async function registerScheme(name: string, command: readonly string[]) {
  if (process.platform === 'linux') await registerOnLinux(name, command)
  else if (process.platform === 'win32') await registerOnWindows(name, command)
  // On macOS only an application bundle can have a scheme.
}

async function registerOnLinux(name: string, command: readonly string[]) {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'applications')
  const file = `${name}-links.desktop`
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, file), desktopEntry(name, command))
  await run('xdg-mime', ['default', file, `x-scheme-handler/${name}`])
}

const desktopEntry = (name: string, command: readonly string[]) => `[Desktop Entry]
Type=Application
Name=GlimmerFenn
Exec=${command.map(quoted).join(' ')} %u
MimeType=x-scheme-handler/${name};
NoDisplay=true
`

/** Only where it must be: without a desktop, xdg-open takes quotes for part of the name. */
function quoted(word: string) {
  if (/^[\w@+=:,./-]+$/.test(word)) return word
  // The file's values have escapes of their own, so a backslash is doubled twice.
  const escaped = word.replace(/["`$\\]/g, '\\$&').replaceAll('\\', '\\\\')
  return `"${escaped.replaceAll('%', '%%')}"`
}

async function registerOnWindows(name: string, command: readonly string[]) {
  const key = `HKCU\\Software\\Classes\\${name}`
  const add = (...args: string[]) => run('reg', ['add', ...args, '/f'])
  await add(key, '/ve', '/d', 'URL:GlimmerFenn')
  await add(key, '/v', 'URL Protocol', '/d', '')
  await add(`${key}\\shell\\open\\command`, '/ve', '/d', [...command, '%1'].map((word) => `"${word}"`).join(' '))
}
