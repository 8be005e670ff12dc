import type { ChildProcess } from 'node:child_process'
import { awaitWithTimeout, systemClock } from '../../../../core/clock'

type Log = (line: string) => void
/**
 * Called when a child process has ended. `how` names the child and the event; `why` is its exit code, the signal that
 * ended it, or the error.
 */
type OnEnd = (how: string, why?: unknown) => void

const waitMs = 5000

/** Returns a promise for the exit of a child process, and a function to resolve it, which may be called repeatedly. */
export function createExitLatch() {
  let markExited!: () => void
  const exited = new Promise<void>((resolve) => (markExited = resolve))
  return { exited, markExited }
}

/** Asks a child process to end with a signal, and kills it if it doesn't exit. Never rejects: after ten seconds it gives up. */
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

/** Calls `onEnd` when a program started with Node's `spawn` has ended. `onEnd` may be called several times for one program. */
export function watchSpawnedChildEnd(child: ChildProcess, name: string, onEnd: OnEnd, onError: (error: Error) => void = () => {}) {
  watchExit(child, name, onEnd)
  child.on('error', (error) => (child.pid === undefined ? onEnd(`${name} could not start`, error) : onError(error)))
}

/**
 * Calls `onEnd` when a process started with Node's `fork` has ended, and also when its message channel closes, as it
 * can't be controlled any more.
 */
export function watchForkedChildEnd(child: ChildProcess, name: string, onEnd: OnEnd, onError: (error: Error) => void = () => {}) {
  watchExit(child, name, onEnd)
  child.on('disconnect', () => onEnd(`${name} disconnect`))
  child.on('error', (error) => (child.pid !== undefined && child.connected ? onError(error) : onEnd(`${name} error`, error)))
}

function watchExit(child: ChildProcess, name: string, onEnd: OnEnd) {
  child.on('exit', (code, signal) => onEnd(`${name} exit`, code ?? signal))
  child.on('close', (code, signal) => onEnd(`${name} close`, code ?? signal))
}
