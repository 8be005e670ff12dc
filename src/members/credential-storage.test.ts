import { expect, test } from 'vitest'
import { authToken } from './credential-storage'
import { TestComputer } from './test-sign-in'

const plain = 'GlimmerFenn_App:7'
const encrypted = 'GlimmerFenn_App:7:enc'
const safe = 'GlimmerFenn_App:7:safe'
/** "pédale 7", as a former release stored it. */
const formerCipher = 'AAECAwQFBgcICQoLDA0OD4bSuUadMpTTC5aw1GYZbL4='

test('windows have the password at once, and the next start when the system protects it', async () => {
  const computer = new TestComputer()
  const { credentials, main } = computer.start()
  expect(await credentials.buildAuthToken()).toBeNull()
  await credentials.keepSignIn(7, 'ada', 'pédale 7')
  expect(await credentials.buildAuthToken()).toBe(authToken('ada', 'pédale 7'))
  expect(await computer.start().credentials.buildAuthToken()).toBeNull()

  await credentials.storePassword('pédale 7')
  expect(await computer.start().credentials.readCurrentMemberPassword()).toBe('pédale 7')
  expect(JSON.stringify([...computer.store])).not.toContain('dale')

  main.forgetPassword()
  credentials.clear()
  expect([...computer.store]).toEqual([])
  expect(await credentials.readCurrentMemberPassword()).toBeNull()
})

test('a password goes with its member', async () => {
  const computer = new TestComputer()
  const { credentials } = computer.start()
  await credentials.keepSignIn(7, 'ada', 'pedal')
  await credentials.storePassword('pedal')
  await credentials.keepSignIn(8, 'ben', 'pump')
  expect(Object.fromEntries(computer.store)).toEqual({ memberId: '8', username: 'ben' })

  // Signed out while the system asks for leave to protect the password.
  const late = credentials.storePassword('pump')
  credentials.clear()
  await late
  expect([...computer.store]).toEqual([])
  computer.store.set('memberId', '7')
  expect(await credentials.readCurrentMemberPassword()).toBeNull()
})

test.each([
  ['as it was', { [plain]: 'pedal' }, 'pedal'],
  ['in a cipher of its own', { [encrypted]: formerCipher }, 'pédale 7'],
  ['both ways', { [plain]: 'pedal', [encrypted]: formerCipher }, 'pedal'],
])('a password that a former release stored %s is protected at the first read', async (_, stored, password) => {
  const computer = new TestComputer()
  for (const [key, value] of Object.entries({ memberId: '7', ...stored })) computer.store.set(key, value)
  expect(await computer.start().credentials.readCurrentMemberPassword()).toBe(password)
  expect([...computer.store.keys()]).toEqual(['memberId', safe])
  expect(await computer.start().credentials.readCurrentMemberPassword()).toBe(password)
})

test.each([
  ['without a store of secrets', false, { [plain]: 'pedal' }, 'encryption-unavailable'],
  ['protected under another key', true, { [safe]: formerCipher }, 'cipher-rejected'],
  ['with too few bytes', true, { [encrypted]: 'AAEC' }, 'legacy-cipher-rejected'],
  ['with damaged bytes', true, { [encrypted]: formerCipher.replace('L4=', 'L8=') }, 'legacy-cipher-rejected'],
])('a password that can not be read stays where it is: %s', async (_, isUnlocked, stored, failure) => {
  const computer = Object.assign(new TestComputer(), { isUnlocked })
  for (const [key, value] of Object.entries({ memberId: '7', ...stored })) computer.store.set(key, value)
  const before = [...computer.store]
  await expect(computer.start().credentials.readCurrentMemberPassword()).rejects.toMatchObject({ name: 'CredentialStorageError', failure })
  expect([...computer.store]).toEqual(before)
})

test('of larger characters a request carries the lowest byte', () => {
  expect([authToken('ada', ''), authToken('ada', 'Łé')]).toEqual([btoa('ada:'), btoa('ada:Aé')])
})
