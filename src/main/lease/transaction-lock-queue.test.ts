import { expect, test } from 'vitest'
import type { WriteLease } from '../../core/transactions'
import { FakeWindow } from '../../platform/fake-document'
import { Ipc } from '../../platform/main/ipc'
import { TransactionDocumentRegistry } from './transaction-document-registry'
import { mainLease, TransactionLockQueue } from './transaction-lock-queue'

function processes() {
  const ipc = new Ipc()
  const queue = new TransactionLockQueue()
  const registry = new TransactionDocumentRegistry(queue)
  const open = () => {
    const { document } = new FakeWindow(ipc)
    const lease: WriteLease = { acquire: () => registry.acquire(document), release: async (held) => registry.release(document, held) }
    return { document, lease }
  }
  return { registry, main: mainLease(queue), a: open(), b: open() }
}

const turn = () => new Promise((resolve) => setImmediate(resolve))

test('Only one owner writes at a time, in the order of their requests', async () => {
  const { main, a, b } = processes()
  const order: string[] = []
  const write = async (name: string, lease: WriteLease) => {
    const held = await lease.acquire()
    order.push(`${name} begins`)
    await turn()
    order.push(`${name} ends`)
    expect(await lease.release(held)).toBe(true)
    expect(await lease.release(held)).toBe(false)
  }
  await Promise.all([write('b', b.lease), write('main', main), write('a', a.lease), write('main again', main)])
  expect(order).toEqual(['b', 'main', 'a', 'main again'].flatMap((name) => [`${name} begins`, `${name} ends`]))
})

test('Only the owner of a lease can release it', async () => {
  const { main, a, b } = processes()
  const held = await a.lease.acquire()
  expect(await Promise.all([b.lease.release(held), main.release(held), a.lease.release('another')])).toEqual([false, false, false])
  expect(await a.lease.release(held)).toBe(true)
})

test('A document that ends releases its lease and leaves the queue', async () => {
  const { registry, main, a, b } = processes()
  await a.lease.acquire()
  const again = a.lease.acquire()
  const next = b.lease.acquire()
  const last = main.acquire()
  expect([a, b].map(({ document }) => registry.has(document))).toEqual([true, true])
  a.document.end()
  await expect(again).rejects.toThrow('Transaction owner retired')
  expect(await next).toEqual(expect.any(String))
  b.document.end()
  expect(await last).toEqual(expect.any(String))
  expect([a, b].map(({ document }) => registry.has(document))).toEqual([false, false])
  await expect(a.lease.acquire()).rejects.toThrow('Transaction context does not match its document')
})

test('A document that was replaced can release its lease, but gets no new one', async () => {
  const { main, a, b } = processes()
  const held = await a.lease.acquire()
  const waiting = a.lease.acquire()
  a.document.window.reload()
  const next = b.lease.acquire()
  expect(await a.lease.release(held)).toBe(true)
  await expect(waiting).rejects.toThrow('Transaction sender changed while waiting')
  await b.lease.release(await next)
  await main.acquire()
})
