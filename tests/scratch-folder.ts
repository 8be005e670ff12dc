import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Creates one folder for the temporary files of all tests. It's removed after the run, also when tests or their processes fail. */
export default function scratchFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'gf-tests-'))
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) process.env[name] = folder
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
}
