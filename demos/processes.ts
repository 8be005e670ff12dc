// Sends messages between the application's real processes, and hands over the lock that allows writing to the database. Exits with code 1
// when a result is wrong.
import { deepStrictEqual } from 'node:assert'
import { once } from 'node:events'
import { MainMessageBus } from '../src/core/bus/main-message-bus'
import type { MessageBus } from '../src/core/bus/message-bus'
import { MessageType } from '../src/core/bus/message-type'
import { TransactionDocumentRegistry } from '../src/main/lease/transaction-document-registry'
import { TransactionLockQueue } from '../src/main/lease/transaction-lock-queue'
import { WindowHandlers } from '../src/main/window-channels'
import type { Machine } from '../src/platform/machine'
import { app } from '../src/platform/main/app'
import { ipc } from '../src/platform/main/ipc'
import { protection } from '../src/platform/main/protection'
import { focusedWindow, type Window, windows } from '../src/platform/main/window'
import { inScratch, openBus, openWindow, runIn } from './shared/scratch'

declare const bus: MessageBus
declare const machine: Machine

await inScratch(async () => {
  const documents = new TransactionDocumentRegistry(new TransactionLockQueue())
  new WindowHandlers(ipc, { app, windows, focusedWindow, protection }, documents, async () => {}).init()
  const main = new MainMessageBus(ipc)

  const [first, second] = await Promise.all([openBus(main), openBus(main)])
  const heard: string[] = []
  const hear = (name: string) => heard.push(name)
  main.subscribe(MessageType.DidLogin, () => hear('the main process'))
  ipc.on('heard', (from) => hear(from === first.document ? 'the first window' : 'the second window'))
  const login = { type: MessageType.DidLogin, id: 42 } as const
  for (const window of [first, second]) await runIn(window, (type) => void bus.subscribe(type, () => machine.send('heard')), login.type)
  await runIn(first, (message) => bus.publish(message), login)
  for (const window of [first, second]) {
    // Waits until the window has all its messages. The first call returns after the messages that were waiting for the window, the second
    // one after the messages that those have caused.
    for (let round = 0; round < 2; round++) await runIn(window, () => machine.invoke('get-all-windows'))
  }
  console.log('A message of the first window reaches', heard.sort().join(', '))
  deepStrictEqual(heard, ['the first window', 'the main process', 'the second window'])

  const take = (window: Window) => runIn(window, () => machine.invoke('aquire-transaction-lock') as Promise<string>)
  const [holder, next] = await Promise.all([openWindow('blank', false), openWindow('blank', false)])
  await take(holder)
  const lease = take(next)
  await runIn(next, () => machine.invoke('get-all-windows'))
  const killed = performance.now()
  process.kill(holder.document!.processId, 'SIGKILL')
  await Promise.all([lease, once(holder, 'gone')])
  const waited = Math.round(performance.now() - killed)
  console.log(`The next writer waited ${waited} ms after the one before it was killed`)
  deepStrictEqual(waited < 1000, true)
})
