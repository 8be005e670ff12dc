// Measures how much more time and memory a member's first synchronisation takes with 4,000 rides than with 1,000.
import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { promisify } from 'node:util'
import { FullSyncAction } from '../src/sync/actions/full'
import { never, SyncComputer } from '../src/sync/test-computer'

const FEW = 1000
const MANY = 4000
const MOST_TIME = 5
const MOST_MEMORY = 1.5
/**
 * The same program plays two parts: without an address it compares the two sizes, and with one it
 * is the measured process that `measure` starts.
 */
const [, program, url] = process.argv as [string, string, string?]

if (url) await syncFrom(url)
else {
  // The sizes run one after the other, so that they don't compete for the processor. Growth in
  // proportion would give 4, for example 8 s / 2 s, which is within the limit of 5.
  const few = await measure(FEW)
  const many = await measure(MANY)
  const time = many.seconds / few.seconds
  const memory = many.megabytes / few.megabytes
  console.log(
    `${MANY} rides / ${FEW} rides = ${time.toFixed(2)} in time (at most ${MOST_TIME}), ${memory.toFixed(2)} in memory (at most ${MOST_MEMORY})`,
  )
  if (time > MOST_TIME || memory > MOST_MEMORY) process.exitCode = 1
}

/**
 * Synchronises a member's data with the web service at this address. Runs in a separate process, which reports its time and memory at the
 * end.
 */
async function syncFrom(url: string) {
  // The parent parses everything on standard output as one JSON value, so a logged line would
  // break it.
  console.log = console.debug = () => {}
  const computer = await SyncComputer.start(url)
  const worker = computer.startProcess()
  const context = await worker.startRun('demo', 'ride-on')
  // Starting the worker and its run stays outside the measured time.
  const start = performance.now()
  const hasSucceeded = await new FullSyncAction(context).run(never)
  const seconds = (performance.now() - start) / 1000
  worker.kill()
  computer.remove()
  // `maxRSS` is the peak of the whole process in kilobytes, which is why each size needs a fresh
  // process.
  process.stdout.write(JSON.stringify({ hasSucceeded, seconds, megabytes: process.resourceUsage().maxRSS / 1024 }))
}

async function measure(rides: number): Promise<{ seconds: number; megabytes: number }> {
  const data = mkdtempSync(join(tmpdir(), 'glimmerfenn-bench-'))
  const options = ['--port', '0', '--data', data, '--rides', `${rides}`, '--minutes', '5']
  const service = spawn(process.execPath, [join(program, '../standin-web-service.js'), ...options])
  try {
    const [line] = await once(createInterface(service.stdout), 'line')
    const { stdout } = await promisify(execFile)(process.execPath, [program, /http\S+\d/.exec(line)![0]])
    const { hasSucceeded, seconds, megabytes } = JSON.parse(stdout)
    if (!hasSucceeded) throw new Error(`The sync of ${rides} rides failed`)
    console.log(`${rides} rides: ${seconds.toFixed(1)} s, ${megabytes.toFixed(0)} MB`)
    return { seconds, megabytes }
  } finally {
    service.kill()
    // The folder is removed only once the service has ended and can't write to it any more.
    await once(service, 'exit')
    rmSync(data, { recursive: true })
  }
}
