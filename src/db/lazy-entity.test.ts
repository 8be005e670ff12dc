import { expect, test, vi } from 'vitest'
import { lazyEntity } from './lazy-entity'

test('a missing entity is loaded once, and not again after a failure', async () => {
  const entities = new Map([[1, 'one']])
  const get = vi.fn(async (id: number) => {
    await null
    if (id === 3) throw new Error('no such thing')
    entities.set(id, 'two')
    return 'two'
  })
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const store = { entities, get }
  const read = (id: number | null) => lazyEntity(store, id)
  expect([read(1), read(null), lazyEntity(undefined, 1), read(2), read(2), read(3)]).toEqual(['one', null, null, null, null, null])
  await vi.waitFor(() => expect(warn).toHaveBeenCalledWith(expect.stringContaining('.get with id: 3. Reason given: Error: no such thing')))
  expect([read(2), read(3)]).toEqual(['two', null])
  expect(get).toHaveBeenCalledTimes(2)
})
