import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import type { Page } from 'playwright'
import { beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { type Message, MessageType } from '../src/core/bus/message-type'
import { toPackage } from '../src/core/bus/package'
import type { Machine, SqliteFile } from '../src/platform/machine'
import { serviceForTests } from '../standins/web-service/test-client'
import { TestApp } from './app'
import display, { inFrame } from './display'
import { otherProgram } from './other-program'

declare const machine: Machine
/** Global object of the main window's page from which its services can be got by name. */
declare const services: { get(name: symbol): any }

const patience = { timeout: 60_000 }
const { running } = serviceForTests()
let app: TestApp
let main: Page

beforeAll(async () => {
  // These tests have a virtual screen of their own, as windows of other tests would cover theirs.
  const endDisplay = await display()
  app = new TestApp(running())
  await app.start()
  await app.logIn()
  main = await app.main()
  await vi.waitFor(async () => expect(await app.window(main)).toMatchObject({ windowState: 'normal' }), patience)
  return async () => {
    await app.dispose()
    await endDisplay?.()
  }
})

const publish = (message: Message) =>
  main.evaluate((parcel) => machine.send('message-bus', parcel), toPackage(message, { channel: message.type }))

test.runIf(process.platform === 'linux')(
  'Above other programs lie a strip that takes clicks, and texts that let clicks through',
  async () => {
    await publish({ type: MessageType.MinimalModeToggle, mode: 1 })
    await expect.poll(() => app.window(main), patience).toMatchObject({ left: 0, top: 850, width: 1600, height: 150 })
    const { open, click, clickOn, colourAt } = await otherProgram()
    const beneath = await open(1600, 1000)
    await vi.waitFor(async () => {
      await publish({ type: MessageType.FloatingText, text: { text: 'Two minutes at 95 rpm' } })
      // Checks the colour of the screen at two places: in the box behind the text, and above that box, where the other program must be
      // visible.
      expect([await colourAt(800, 455), await colourAt(800, 400)]).toEqual(['#252525', '#000000'])
    }, patience)
    expect(await clickOn(beneath, 800, 480)).toBe(beneath)

    await main.evaluate(() => addEventListener('pointerdown', () => document.body.append('clicked')))
    // Clicks on the main window beside the hosted page, which would keep the click to itself.
    click(100, 858)
    await main.getByText('clicked').waitFor()

    await publish({ type: MessageType.MinimalModeToggle, mode: 0 })
    await expect.poll(() => app.window(main), patience).toMatchObject(inFrame({ x: 288, y: 116, width: 1024, height: 768 }))
  },
)

test('A dialog that opens while the main window becomes a strip is shown above it', async () => {
  await publish({ type: MessageType.MinimalModeToggle, mode: 1 })
  await main.evaluate(() => {
    const modals = services.get(Symbol.for('ModalService'))
    modals.setPlayerMode(1)
    modals.openModal({ title: 'Still there?', primaryActionText: 'Yes', primaryAction: modals.closeModal })
  })
  const dialogs = await app.page('detachedModal', 'Still there?')
  await expect.poll(() => app.window(dialogs), patience).toMatchObject({ windowState: 'normal' })
  await dialogs.getByRole('button', { name: 'Yes' }).click()
  await expect.poll(() => app.window(dialogs), patience).toMatchObject({ windowState: 'minimized' })
  await publish({ type: MessageType.MinimalModeToggle, mode: 0 })
})

test('The sync worker restarts after a crash, and finishes its writes before the application ends', async () => {
  const [first] = workers()
  process.kill(first!, 'SIGKILL')
  await expect.poll(workers, patience).not.toContain(first)
  await expect.poll(workers, patience).toHaveLength(1)

  const path = join(app.dataDirectory, 'container.sqlite')
  await inWorker(async (path) => {
    const file: SqliteFile = await machine.sqlite(path)
    const transaction = await file.begin()
    await file.run([{ sql: "INSERT INTO GlobalSetting (id, value) VALUES ('written', 'at the end')" }], transaction)
    setTimeout(() => file.end(transaction, 'commit'), 1000)
  }, path)
  // Closes the application's output, which must not make it fail. Everything that it prints from now on is lost.
  app.stopReading()
  await publish({ type: MessageType.FirstRender })
  expect(await app.quit()).toBe(0)
  const logs = join(app.dataDirectory, 'log')
  expect(
    readdirSync(logs)
      .map((name) => readFileSync(join(logs, name), 'utf8'))
      .join(),
  ).not.toContain('EPIPE')
  expect(workers()).toEqual([])
  const database = new Database(path)
  expect(database.pragma('integrity_check')).toEqual([{ integrity_check: 'ok' }])
  expect(database.prepare("SELECT value FROM GlobalSetting WHERE id = 'written'").pluck().get()).toBe('at the end')
  database.close()
})

const workers = () =>
  execFileSync('ps', ['-A', '-o', 'pid=,ppid=,args='], { encoding: 'utf8' })
    .split('\n')
    .map((line) => line.trim().split(/ +/))
    .filter(([, parent, ...args]) => Number(parent) === app.processId && args.join(' ').includes('document.js sync'))
    .map(([id]) => Number(id))

/** Runs the function in the sync worker's page, which only a debugger can reach. */
async function inWorker<Args extends unknown[]>(fn: (...args: Args) => Promise<void>, ...args: Args) {
  await main.evaluate(async () => {
    const windows: { id: number; name: string }[] = await machine.invoke('get-all-windows')
    await machine.invoke('open-dev-tools', { windowId: windows.find(({ name }) => name === 'sync')!.id })
  })
  const address = await vi.waitFor(() => /Debugger listening on (.*)/.exec(app.errors)![1]!, patience)
  const socket = new WebSocket(address)
  await once(socket, 'open')
  const params = { expression: `(${fn})(...${JSON.stringify(args)})`, awaitPromise: true }
  socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }))
  const [answer] = await once(socket, 'message')
  socket.close()
  expect(JSON.parse(answer).result.exceptionDetails).toBeUndefined()
}
