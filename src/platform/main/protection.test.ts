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

test('an encrypted text can be read after a restart, but only by the same user', async () => {
  const { start } = secretStore()
  const encrypted = await start().encrypt('pässword')
  expect(await start().decrypt(encrypted)).toBe('pässword')
  expect(encrypted.toString('latin1')).not.toContain('ssword')
  await expect(secretStore().start().decrypt(encrypted)).rejects.toThrow()
  for (const other of [Buffer.alloc(0), Buffer.from('no cipher text at all, but long'), encrypted.subarray(0, -1)])
    await expect(start().decrypt(other)).rejects.toThrow()
})

test('a store of secrets that was locked is tried again', async () => {
  const { store, start } = secretStore()
  const protection = start()
  store.locked = true
  expect(await protection.available()).toBe(false)
  store.locked = false
  expect(await protection.available()).toBe(true)
})

test('while the user is asked to unlock the store of secrets, `available` answers false instead of waiting', async () => {
  let unlock = (_: number[]) => {}
  const place = () => ({ getSecret: () => new Promise<number[]>((resolve) => (unlock = resolve)), setSecret: async () => {} })
  const protection = new KeyringProtection(place, async () => {})
  expect([await protection.available(), await protection.available()]).toEqual([false, false])
  unlock([...new Array(32).keys()])
  await expect.poll(() => protection.available()).toBe(true)
})
