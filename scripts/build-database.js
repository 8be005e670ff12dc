// Builds the database with which every installed application starts. With --if-changed it does so only when a source file is newer than the
// database.
import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { runnerImport } from 'vite'

const sources = ['src/db', 'src/domain/workouts', 'src/enums']
const isUpToDate = () => {
  const built = 'dist/embedded.hash'
  if (!existsSync(built)) return false
  const { mtimeMs } = statSync(built)
  const files = sources.flatMap((folder) => readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name)))
  return files.every((file) => statSync(file).mtimeMs < mtimeMs)
}

if (!process.argv.includes('--if-changed') || !isUpToDate()) {
  try {
    const { module } = await runnerImport('./src/db/seed/build.ts', { configFile: false, logLevel: 'error' })
    const rows = await module.buildDatabase('dist')
    if (!process.argv.includes('--if-changed')) console.table(rows)
  } catch (error) {
    console.error(error)
    process.exitCode = 1
  }
}
