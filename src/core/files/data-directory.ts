import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute, join, resolve } from 'node:path'
import { type Files, filesUnder } from '../../platform/node/files'
import { required } from '../config'

/**
 * The `files` of a process's `machine`: the files of the data directory, which is created when it's missing.
 * `override` is the value of the main process's `--GF-data-dir=`. Documents get it at their start, so that all processes use the same
 * directory.
 */
export function dataFiles(override?: string | null): Files {
  const directory = dataDirectory(override)
  // Rides and logs are private: only the user's own account may read them.
  mkdirSync(directory, { recursive: true, mode: 0o700 })
  return filesUnder(directory)
}

/** The path of the data directory. Each release channel has its own, with and without an override. */
export function dataDirectory(
  override?: string | null,
  channel = required('channel'),
  system = process.platform,
  environment = process.env,
): string {
  const product = override
    ? resolve(override)
    : join(userFolder(system, environment), system === 'darwin' ? 'GlimmerFenn' : 'GlimmerFennData')
  return join(product, `desktop-${channel}`)
}

function userFolder(system: NodeJS.Platform, { LOCALAPPDATA, HOME, XDG_DATA_HOME }: NodeJS.ProcessEnv) {
  if (LOCALAPPDATA) return LOCALAPPDATA
  if (system === 'darwin') return join(HOME || homedir(), 'Library', 'Application Support')
  if (system !== 'linux') return '/var/local'
  return XDG_DATA_HOME && isAbsolute(XDG_DATA_HOME) ? XDG_DATA_HOME : join(HOME || homedir(), '.local', 'share')
}
