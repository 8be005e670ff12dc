import { writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Writes a script that runs this simulated program, as the application can only start it by a path. Returns the path; it's empty on
 * Windows, where only compiled programs can be started like that.
 */
export function writeSessionProgram(programs: string): string {
  if (process.platform === 'win32') return ''
  // The script is written beside the folder of the built programs, as each build empties that folder.
  const path = join(programs, '..', 'gf-ble-desktop')
  const quoted = [process.execPath, join(programs, 'standin-device-session.js')].map((word) => `'${word.replaceAll("'", `'\\''`)}'`)
  writeFileSync(path, `#!/bin/sh\nexec ${quoted.join(' ')} "$@"\n`, { mode: 0o755 })
  return path
}
