// Part of `npm run bench:devices`, which loads it into two processes of the application: a text from the benchmark takes the way of a
// notification, from the Bluetooth child process through the main process to the main window, and nobody looks at it.
import type { ChildProcess } from 'node:child_process'
import { channel } from 'node:diagnostics_channel'
import { connect } from 'node:net'
import { readLines } from '../standins/devices/link'

const program = process.argv[1]!

if (program.endsWith('ble-child.js')) {
  const socket = connect(Number(process.env.GF_BARE_TEXTS), '127.0.0.1').setNoDelay()
  readLines(socket, (bare) => process.send!({ bare }))
}

if (program.endsWith('main.js')) {
  const children: ChildProcess[] = []
  channel('child_process').subscribe((event) => {
    const { process: child } = event as { process: ChildProcess }
    const runs = ({ spawnargs }: ChildProcess, program: string) => spawnargs.some((word) => word.endsWith(program))
    children.push(child)
    const tell = (message: { bare?: string }) => {
      if (message.bare === undefined) return
      for (const window of children.filter((child) => runs(child, 'document.js') && child.spawnargs.includes('main')))
        window.send(JSON.stringify({ call: 'hear', plain: ['bare', [message.bare]] }), () => {})
    }
    // Others keep their first messages until somebody listens, who mustn't be us.
    child.once('spawn', () => runs(child, 'ble-child.js') && child.on('message', tell))
  })
}
