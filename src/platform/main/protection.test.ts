import { expect, test } from 'vitest'
import { KeyringProtection } from './protection'

function secretStore() {
  const store = { locked: false, secret: null as number[] | null }
  const place = () => ({
    async getSecret() {
      if (store.locked) throw new Error('locked')
      return store.secret
    },
    async setSecret(secret: Uint8Array) {
      store.secret = [...secret]
    },
  })
  return { store, start: () => new KeyringProtection(place) }
}

test('A text is readable after a restart, for this user only', async () => {
  const { start } = secretStore()
  const encrypted = await start().encrypt('pässword')
  expect(await start().decrypt(encrypted)).toBe('pässword')
  expect(encrypted.toString('latin1')).not.toContain('ssword')
  await expect(secretStore().start().decrypt(encrypted)).rejects.toThrow()
  for (const other of [Buffer.alloc(0), Buffer.from('no cipher text at all, but long'), encrypted.subarray(0, -1)])
    await expect(start().decrypt(other)).rejects.toThrow()
})

test('A locked store is tried again', async () => {
  const { store, start } = secretStore()
  const protection = start()
  store.locked = true
  expect(await protection.available()).toBe(false)
  store.locked = false
  expect(await protection.available()).toBe(true)
})

test('A store that waits for its user keeps nobody waiting for ever', async () => {
  let unlock = (_: number[]) => {}
  const place = () => ({ getSecret: () => new Promise<number[]>((resolve) => (unlock = resolve)), setSecret: async () => {} })
  const protection = new KeyringProtection(place, async () => {})
  expect([await protection.available(), await protection.available()]).toEqual([false, false])
  unlock([...new Array(32).keys()])
  await expect.poll(() => protection.available()).toBe(true)
})
