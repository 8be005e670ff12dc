import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Temporary files of all tests lie in one folder, which goes with the run, also when tests or their processes fail. */
export default function scratchFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'gf-tests-'))
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) process.env[name] = folder
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
}
