// Part of `npm run bench:devices`, which loads this file into two processes of the application. Sends a plain text on the way that a
// sensor's Bluetooth notification takes: from the Bluetooth child process through the main process to the main window, where the text is
// ignored.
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
    // Listens only to the Bluetooth child process. Other child processes keep their first messages until something listens to them. If that
    // happened here, the application would miss these messages.
    child.once('spawn', () => runs(child, 'ble-child.js') && child.on('message', tell))
  })
}
