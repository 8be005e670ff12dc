import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute, join, resolve } from 'node:path'
import { type Files, filesUnder } from '../../platform/node/files'
import { required } from '../config'

/**
 * Returns access to the files of the data directory, which is created when it's missing. A process offers it as the `files` of its
 * `machine`. `override` is the value of the main process's command-line switch `--GF-data-dir=`. Documents get it at their start, so that
 * all processes use the same directory.
 */
export function dataFiles(override?: string | null): Files {
  const directory = dataDirectory(override)
  // Only the user's own account may read the directory, because rides and logs are private.
  mkdirSync(directory, { recursive: true, mode: 0o700 })
  return filesUnder(directory)
}

/** Returns the path of the data directory. Production, beta and internal builds each have their own, with and without an override. */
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
