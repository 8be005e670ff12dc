// Starts the built application and, if it expects the web service on this computer, that beside it.
import { fork, spawn } from 'node:child_process'

const service = fork('dist/node/standin-web-service.js', ['--beside'])
await new Promise((done) => service.once('message', done).once('exit', done))

const application = spawn(process.execPath, ['dist/node/main.js', ...process.argv.slice(2)], { stdio: 'inherit' })
// Ctrl+C reaches the application by itself; it needs some time to quit.
process.on('SIGINT', () => {})
process.on('SIGTERM', () => application.kill())
application.once('exit', (code) => {
  process.exitCode = code ?? 1
  if (service.connected) service.disconnect()
})
