import { type ChildProcess, spawn } from 'node:child_process'
import type { DeviceChild, DeviceChildEvents } from '../device-program'
import { watchSpawnedChildEnd } from './child-end'

/** Starts a program that exchanges messages with this one as lines of JSON. Other lines from it are ignored. */
export function spawnLineProgram<Order, Report extends { readonly type: string }>(
  name: string,
  start: { readonly program: string; readonly args: readonly string[]; readonly env?: NodeJS.ProcessEnv },
  { report, ended, exited }: DeviceChildEvents<Report>,
  onError: (error: Error) => void,
): DeviceChild<Order> {
  let child: ChildProcess
  try {
    const env = { ...process.env, ...start.env }
    child = spawn(start.program, start.args, { env, stdio: ['pipe', 'pipe', 'inherit'], windowsHide: true })
  } catch (error) {
    // Some operating systems refuse to start a damaged program. Report that asynchronously, as when a program ends later.
    setImmediate(() => {
      ended(`${name} could not start`, error)
      exited()
    })
    return { send() {}, kill() {} }
  }
  let rest = ''
  child.stdout!.setEncoding('utf8').on('data', (text: string) => {
    const lines = (rest + text).split('\n')
    rest = lines.pop()!
    for (const line of lines) {
      const message = parse(line)
      if (typeof message?.type === 'string') report(message)
    }
  })
  // If writing to the program fails, only log the error, as the program's end is reported anyway.
  child.stdin!.on('error', onError)
  child.once('exit', exited)
  // Listen to the event "close", too, as a program that couldn't start doesn't emit "exit".
  child.once('close', exited)
  watchSpawnedChildEnd(child, name, ended, onError)
  return {
    send: (order) => void child.stdin!.write(`${JSON.stringify(order)}\n`),
    kill: (signal) => child.kill(signal),
  }
}

function parse(line: string) {
  try {
    return JSON.parse(line)
  } catch {}
}
