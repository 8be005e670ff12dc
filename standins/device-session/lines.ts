import { once } from 'node:events'
import { createInterface } from 'node:readline'
import type { Readable, Writable } from 'node:stream'
import { type Command, DeviceSession } from './session'

/**
 * Carries out the commands that an application sends as lines of JSON. Completes after "stop", when the application has ended, or when
 * `ending` is aborted.
 */
export async function serveLines(input: Readable, output: Writable, ending: AbortSignal, simulatorPort?: number) {
  // Ignores errors of the output. They mean that the application has ended, and then the input ends too, which completes this function.
  output.on('error', () => {})
  const session = new DeviceSession((event) => output.write(`${JSON.stringify(event)}\n`), simulatorPort)
  const lines = createInterface({ input })
  let reason = 'host-gone'
  const end = (why: string) => {
    reason = why
    lines.close()
  }
  ending.addEventListener('abort', () => end('signal'))
  lines.on('line', (line) => {
    let command: Command
    try {
      command = JSON.parse(line)
    } catch {
      return console.error(`This is no command: ${line}`)
    }
    if (command.type === 'stop') end('stop')
    else void session.take(command)
  })
  await once(lines, 'close')
  await session.close(reason)
}
