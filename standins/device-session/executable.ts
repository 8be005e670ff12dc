import { writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** The application starts this program by its path alone. Answers that; empty on Windows, which does so with compiled programs only. */
export function writeSessionProgram(programs: string): string {
  if (process.platform === 'win32') return ''
  // Beside the programs' folder, which each build empties.
  const path = join(programs, '..', 'gf-ble-desktop')
  const quoted = [process.execPath, join(programs, 'standin-device-session.js')].map((word) => `'${word.replaceAll("'", `'\\''`)}'`)
  writeFileSync(path, `#!/bin/sh\nexec ${quoted.join(' ')} "$@"\n`, { mode: 0o755 })
  return path
}
