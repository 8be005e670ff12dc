// Runs every benchmark that package.json lists, also after one whose results are outside of their limits.
import { spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'

const { scripts } = JSON.parse(readFileSync('package.json', 'utf8'))
const benchmarks = Object.keys(scripts).filter((name) => name.startsWith('bench:'))
const missed = benchmarks.filter((name) => {
  console.log(`\n${name}`)
  return spawnSync('npm', ['run', '--silent', name], { stdio: 'inherit', shell: process.platform === 'win32' }).status !== 0
})
console.log(missed.length > 0 ? `\nMissed: ${missed.join(', ')}` : `\n${benchmarks.length} benchmarks, all within their marks`)
process.exitCode = missed.length > 0 ? 1 : 0
