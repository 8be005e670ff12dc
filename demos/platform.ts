// Shows two windows, a hidden window and a page without a window at work, and then what happens when a page dies while it writes to the
// database.
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import Database from 'better-sqlite3'
import { TransactionDocumentRegistry } from '../src/main/lease/transaction-document-registry'
import { TransactionLockQueue } from '../src/main/lease/transaction-lock-queue'
import { app } from '../src/platform/main/app'
import { ipc } from '../src/platform/main/ipc'
import { openStore } from '../src/platform/main/store-file'
import { createWindow, type Rectangle, type Window, type WindowLook } from '../src/platform/main/window'
import { otherProgram } from '../tests/other-program'

/** A page that dies while it writes holds the write lock. The next write must be able to begin within so many milliseconds. */
const longestWait = 1000

const folder = mkdtempSync(join(tmpdir(), 'platform-demo-'))
const path = join(folder, 'rides.sqlite')
const rides = new Database(path)
rides.exec("CREATE TABLE ride (name TEXT); INSERT INTO ride VALUES ('Over the pass')")

// The store's path on the next line is built from this folder, so it has to be set first. Both lie
// in the temporary folder, which goes away at the end.
app.userData = join(folder, 'user')
openStore(join(app.userData, 'store.json'), ipc)
ipc.atStart('get-file-system-root-override', () => folder)
const writers = new TransactionDocumentRegistry(new TransactionLockQueue())
ipc.handle('aquire-transaction-lock', (from) => writers.acquire(from))
ipc.handle('release-transaction-lock', (from, lease) => writers.release(from, lease))

await app.start()
const { x, y } = (await app.screens())[0]!.workArea
/**
 * Cells are 480 by 330 pixels apart and windows 460 by 280, which leaves gaps of 20 and 50. Column
 * 1, row 1 begins 500 to the right of the work area's corner and 370 below it.
 */
const place = (column: number, row: number) => ({ x: x + 20 + column * 480, y: y + 40 + row * 330, width: 460, height: 280 })

const [left, right, hidden] = await Promise.all([
  open({ bounds: place(0, 0) }, 'Left window'),
  open({ bounds: place(1, 0) }, 'Right window'),
  open({ bounds: place(0, 1) }, 'A hidden window, now told to show'),
])
left.show()
right.show()
await delay(1000)
expect('The third window waits, hidden', hidden.state === 'hidden')
hidden.show()

/**
 * `rides` is assigned without a declaration, which makes it a global of the left page. The script
 * that begins a transaction there later relies on it. JSON.stringify turns the path into a string
 * literal, with quotes and backslashes escaped.
 */
const row = await left.evaluate(`(async () => {
  rides = await machine.sqlite(${JSON.stringify(path)})
  const [row] = await rides.read({ sql: 'SELECT * FROM ride' }, 'records')
  document.body.append(' shows a row from SQLite: ' + row.name)
  return row.name
})()`)
expect(`A page reads from SQLite: ${row}`, row === 'Over the pass')

ipc.on('greeting', (_, text) => right.document?.send('greeting', text))
/**
 * Isn't awaited here, because the promise resolves only when the greeting arrives, and the left
 * window sends that in the next statement.
 */
const heard = right.evaluate(`new Promise((heard) => machine.on('greeting', (text) => {
  document.body.append(' heard: ' + text)
  heard(text)
}))`)
await left.evaluate("machine.send('greeting', 'Hello from the left')")
expect(`The other window hears: ${await heard}`, (await heard) === 'Hello from the left')

const worker = await open({ screen: false })
const answer = await worker.evaluate("machine.role + ', process ' + process.pid")
// The space before the number makes the whole process id count: 234 would otherwise also match an
// answer that ends with 1234.
expect(`A role without a screen answers: ${answer}`, answer.endsWith(` ${worker.document?.processId}`))

// The transaction is neither committed nor rolled back, so the left page still holds the lock when
// this call returns.
await left.evaluate(`(async () => {
  const transaction = await rides.begin()
  await rides.run([{ sql: "INSERT INTO ride VALUES ('Half a ride')" }], transaction)
})()`)
/**
 * Awaiting this write here would block the demo, as it can't finish before the left page's
 * transaction is gone. The pause of 300 ms gives it time to get in line.
 */
const next = right.evaluate(`(async () => {
  const rides = await machine.sqlite(${JSON.stringify(path)})
  await rides.run([{ sql: "INSERT INTO ride VALUES ('The next ride')" }])
})()`)
await delay(300)
const killed = performance.now()
// Chromium ends a page's process when it loads this address. The time is taken just before, so the
// wait includes the crash itself.
left.load('chrome://crash')
await next
const waited = Math.round(performance.now() - killed)
/**
 * This connection sees committed rows only. If 'Half a ride' is missing, the dead page's
 * transaction was rolled back.
 */
const names = rides.prepare('SELECT name FROM ride').pluck().all().join(', ')
expect(`A page died while it wrote. The rows: ${names}`, names === 'Over the pass, The next ride')

if (process.platform === 'linux') await showTextBox(place(1, 1))

rides.close()
// Removes the folder only when the process exits, after the application has quit and the database
// is closed. An exit handler can't wait for promises, hence the synchronous call.
process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
console.log(`The next write came ${waited} ms after the page's death; ${longestWait} ms are allowed.`)
// Sets just the exit code, so that the application still quits in the normal way.
if (waited > longestWait) process.exitCode = 1
await app.quit()

async function open(look: WindowLook, text = ''): Promise<Window> {
  const window = createWindow('blank', look)
  // No await may come between this call and `once`: if 'ready' was emitted before anyone listened,
  // the wait would never end.
  window.load()
  await once(window, 'ready')
  if (text) await window.evaluate(`document.body.append(${JSON.stringify(text)})`)
  return window
}

function expect(what: string, holds: boolean) {
  console.log(what)
  if (holds) return
  console.error('This is not what should happen.')
  process.exit(1)
}

/** Shows a text in a window that stays above another program's window and lets clicks through to it. */
async function showTextBox(area: Rectangle) {
  const text = await open({ bounds: area, frame: false, taskbar: false })
  // Has the same numbers as the style of the element below, and both must change together.
  const box = { x: 100, y: 100, width: 260, height: 40 }
  await text.evaluate(
    `document.body.innerHTML = '<div style="position:fixed;left:100px;top:100px;width:260px;height:40px;background:#da291c">I stay on top</div>'`,
  )
  text.setBoxes([box])
  text.setOnTop(true)
  text.show()

  const { open: openOther, root, clickOn, colourAt } = await otherProgram()
  const { width, height } = (await app.screens())[0]!.bounds
  // Is as large as the screen and opens after the text was shown, so it would cover the text if
  // that didn't stay on top.
  const other = await openOther(width, height)
  await delay(1000)
  // Lies 200 pixels into a box of 260 and at half its height, to the right of the short text, so
  // the colour read there is the background's and not a letter's.
  const inBox = [area.x + box.x + 200, area.y + box.y + 20] as const
  expect("Another program's window covers everything but the text", (await colourAt(...inBox)) === '#da291c')
  expect('A click on the text reaches that window', (await clickOn(root, ...inBox)) === other)
}
