import type { ChildProcess } from 'node:child_process'
import { awaitWithTimeout, systemClock } from '../../../../core/clock'

type Log = (line: string) => void
/** `how` names the child and what happened; `why` is its exit code, the signal that ended it, or the error. */
type OnEnd = (how: string, why?: unknown) => void

const waitMs = 5000

/** `exited` completes once, however often the exit is marked. */
export function createExitLatch() {
  let markExited!: () => void
  const exited = new Promise<void>((resolve) => (markExited = resolve))
  return { exited, markExited }
}

/** Asks a child to end, then makes it. Never fails: a child that survives even this is left alone after ten seconds. */
export async function stopWithEscalation(
  exited: Promise<unknown>,
  kill: (signal: NodeJS.Signals) => unknown,
  log: Log,
  first: NodeJS.Signals = 'SIGTERM',
  clock = systemClock,
) {
  const send = (signal: NodeJS.Signals) => {
    try {
      kill(signal)
    } catch (error) {
      log(`child could not be sent ${signal}: ${error}`)
    }
  }
  send(first)
  if (await awaitWithTimeout(exited, waitMs, clock)) return
  log(`child still running ${waitMs} ms after ${first}; sending SIGKILL`)
  send('SIGKILL')
  if (await awaitWithTimeout(exited, waitMs, clock)) return
  log(`child still running ${waitMs} ms after SIGKILL; giving up on its exit`)
}

/** `onEnd` may be called several times for one child. */
export function watchSpawnedChildEnd(child: ChildProcess, name: string, onEnd: OnEnd, onError: (error: Error) => void = () => {}) {
  watchExit(child, name, onEnd)
  child.on('error', (error) => (child.pid === undefined ? onEnd(`${name} could not start`, error) : onError(error)))
}

/** A child that no longer hears us is as good as ended. */
export function watchForkedChildEnd(child: ChildProcess, name: string, onEnd: OnEnd, onError: (error: Error) => void = () => {}) {
  watchExit(child, name, onEnd)
  child.on('disconnect', () => onEnd(`${name} disconnect`))
  child.on('error', (error) => (child.pid !== undefined && child.connected ? onError(error) : onEnd(`${name} error`, error)))
}

function watchExit(child: ChildProcess, name: string, onEnd: OnEnd) {
  child.on('exit', (code, signal) => onEnd(`${name} exit`, code ?? signal))
  child.on('close', (code, signal) => onEnd(`${name} close`, code ?? signal))
}
