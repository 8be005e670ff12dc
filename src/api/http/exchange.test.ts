import { expect, test } from 'vitest'
import { TestClock } from '../../core/clock'
import { HttpExchange } from './exchange'
import type { HttpRequest } from './transport'

const request = (url: string): HttpRequest => ({ method: 'GET', url, headers: {}, timeout: 1000 })

test("Callers that accept a cached response get it for two minutes, unless it's an error", async () => {
  let count = 0
  let status = 200
  const send = async () => ({ status, statusText: '', headers: {}, body: String(++count) })
  const clock = new TestClock()
  const exchange = new HttpExchange({ send, cancel: () => {} }, clock)
  const ask = async (options: { cache?: boolean; forceUpdate?: boolean } = { cache: true }) =>
    (await exchange.get(request('/alternates'), undefined, options)).body

  expect([await ask(), await ask()]).toEqual(['1', '1'])
  clock.pass(119_000)
  expect([await ask(), await ask({}), await ask()]).toEqual(['1', '2', '2'])
  clock.pass(2000)
  expect([await ask(), await ask({ cache: true, forceUpdate: true }), await ask()]).toEqual(['3', '4', '4'])
  clock.pass(121_000)
  status = 500
  expect([await ask(), await ask()]).toEqual(['5', '6'])
  expect(clock.waiting).toBeLessThan(10)
})
