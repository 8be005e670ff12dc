import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'

/** Runs a program. On Windows, no console window appears for it. */
const run = (program: string, args: string[]) => promisify(execFile)(program, args, { windowsHide: true })

const openers: Partial<Record<NodeJS.Platform, string[]>> = {
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
  darwin: ['open'],
}

/**
 * Opens an address with the program that the system uses for it, such as a browser. Throws if that fails within `failsWithin` milliseconds.
 */
export async function openExternal(url: string, failsWithin = 3000) {
  const [program = '', ...args] = openers[process.platform] ?? ['xdg-open']
  // `new URL` throws for anything that isn't an address. So the program can't be given a file name or an option.
  const opener = spawn(program, [...args, new URL(url).href], { detached: true, stdio: 'ignore' })
  opener.unref()
  // Some programs keep running as long as the browser that they have opened. They fail at once or not at all, so this doesn't wait for
  // their end.
  const [code] = await Promise.race([once(opener, 'exit'), wait(failsWithin, [0], { ref: false })])
  if (code !== 0) throw new Error(`${program} found no program that opens it (code ${code})`)
}

/**
 * Returns the command-line arguments before a link such as "glimmerfenn://…", and drops the rest. Any web page can have made the link: on
 * Windows, a quotation mark in it could turn its end into more arguments. The address after `--web-shell` doesn't count as a link.
 */
export function beforeLink(argv: readonly string[]): readonly string[] {
  const link = argv.findIndex((argument, place) => /^[a-z][a-z\d+.-]+:/i.test(argument) && argv[place - 1] !== '--web-shell')
  return link < 0 ? argv : argv.slice(0, link)
}

/**
 * Registers a program for links that begin with `name` and ":". When the user opens one, the system runs `command` with the link as the
 * last argument.
 */
export async function registerScheme(name: string, command: readonly string[]) {
  if (process.platform === 'linux') await registerOnLinux(name, command)
  else if (process.platform === 'win32') await registerOnWindows(name, command)
  // On macOS only application bundles can be registered for links.
}

async function registerOnLinux(name: string, command: readonly string[]) {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'applications')
  const file = `${name}-links.desktop`
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, file), desktopEntry(name, command))
  await run('xdg-mime', ['default', file, `x-scheme-handler/${name}`])
}

/**
 * Text of the desktop file for links. Once the program named by `TryExec` is removed, the system ignores the file, and another installed
 * version gets the links. Without that line, KDE would only report the missing program.
 */
const desktopEntry = (name: string, command: readonly string[]) => `[Desktop Entry]
Type=Application
Name=GlimmerFenn
TryExec=${command[0]!.replaceAll('\\', '\\\\')}
Exec=${command.map(quoted).join(' ')} %u
MimeType=x-scheme-handler/${name};
NoDisplay=true
`

/**
 * Puts a word of a command in quotation marks, but only if it needs them. Without a desktop environment, xdg-open takes them for part of
 * the program's name.
 */
function quoted(word: string) {
  if (/^[\w@+=:,./-]+$/.test(word)) return word
  // Each backslash is doubled twice: once for the command, and once for the desktop file that contains it.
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
