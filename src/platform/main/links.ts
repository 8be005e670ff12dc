import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'

/** Runs a program without the console window that Windows would open for it. */
const run = (program: string, args: string[]) => promisify(execFile)(program, args, { windowsHide: true })

const openers: Partial<Record<NodeJS.Platform, string[]>> = {
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
  darwin: ['open'],
}

/** Opens an address with the system's program for it, such as a browser. Failures are noticed within `failsWithin` milliseconds. */
export async function openExternal(url: string, failsWithin = 3000) {
  const [program = '', ...args] = openers[process.platform] ?? ['xdg-open']
  // Parsing makes sure that the program gets an address, and no file name or option.
  const opener = spawn(program, [...args, new URL(url).href], { detached: true, stdio: 'ignore' })
  opener.unref()
  // Some programs keep running as long as the browser that they start. Failures come at once, so there's no need to wait longer.
  const [code] = await Promise.race([once(opener, 'exit'), wait(failsWithin, [0], { ref: false })])
  if (code !== 0) throw new Error(`${program} found no program that opens it (code ${code})`)
}

/**
 * Returns the arguments before a link. A link comes last, and any web page can have made it: on Windows, a quotation mark in a link could
 * turn its end into more arguments. The address that follows `--web-shell` doesn't count as a link.
 */
export function beforeLink(argv: readonly string[]): readonly string[] {
  const link = argv.findIndex((argument, place) => /^[a-z][a-z\d+.-]+:/i.test(argument) && argv[place - 1] !== '--web-shell')
  return link < 0 ? argv : argv.slice(0, link)
}

/** Makes the system run `command` when a link of the scheme `name` is opened. The link becomes the last argument. */
export async function registerScheme(name: string, command: readonly string[]) {
  if (process.platform === 'linux') await registerOnLinux(name, command)
  else if (process.platform === 'win32') await registerOnWindows(name, command)
  // On macOS only application bundles can register a scheme.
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

/**
 * Quotes a word of a command only if necessary. On a system without a desktop environment,
 * xdg-open takes the quotes for part of the program's name.
 */
function quoted(word: string) {
  if (/^[\w@+=:,./-]+$/.test(word)) return word
  // Values in a desktop file have their own escapes, so each backslash has to be doubled once more.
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
