// Simulates a program that does all radio work for the application, which starts it as `gf-ble-desktop session resourcePath=FOLDER`. Both
// exchange lines of JSON over standard input and output, until the application sends "stop".
import { serveLines } from './lines'

if (process.argv[2] !== 'session') {
  console.error('The application starts this program, as "gf-ble-desktop session resourcePath=FOLDER".')
  process.exit(2)
}
const ending = new AbortController()
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => ending.abort())
await serveLines(process.stdin, process.stdout, ending.signal)
process.exit()
