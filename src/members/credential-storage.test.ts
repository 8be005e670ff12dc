/*
 * Runs the credential storage on a simulated computer whose `store` outlives each `start()`, while
 * the password kept in memory does not. A second `start()` therefore shows what the next launch
 * can still read. The tests follow a password from sign-in through encryption to sign-out, and
 * then cover older storage forms and failures.
 */
import { expect, test } from 'vitest'
import { authToken } from './credential-storage'
import { TestComputer } from './test-sign-in'

/**
 * These keys are spelled out, not built by the code under test, so a changed key format, which
 * would make stored passwords unfindable, fails here.
 */
const plain = 'GlimmerFenn_App:7'
const encrypted = 'GlimmerFenn_App:7:enc'
const safe = 'GlimmerFenn_App:7:safe'
/** The password "pédale 7", encrypted as earlier releases did it. */
const formerCipher = 'AAECAwQFBgcICQoLDA0OD4bSuUadMpTTC5aw1GYZbL4='

test('New windows can read the password at once, and so can the next start if the system can encrypt it', async () => {
  const computer = new TestComputer()
  const { credentials, main } = computer.start()
  expect(await credentials.buildAuthToken()).toBeNull()
  await credentials.keepSignIn(7, 'ada', 'pédale 7')
  expect(await credentials.buildAuthToken()).toBe(authToken('ada', 'pédale 7'))
  // Id and user name are in the store by now, but the password is only in the first start's
  // memory, so no token can be built.
  expect(await computer.start().credentials.buildAuthToken()).toBeNull()

  await credentials.storePassword('pédale 7')
  expect(await computer.start().credentials.readCurrentMemberPassword()).toBe('pédale 7')
  expect(JSON.stringify([...computer.store])).not.toContain('dale')

  main.forgetPassword()
  credentials.clear()
  expect([...computer.store]).toEqual([])
  expect(await credentials.readCurrentMemberPassword()).toBeNull()
})

test('A password is kept only for the member it belongs to', async () => {
  const computer = new TestComputer()
  const { credentials } = computer.start()
  await credentials.keepSignIn(7, 'ada', 'pedal')
  await credentials.storePassword('pedal')
  await credentials.keepSignIn(8, 'ben', 'pump')
  // `keepSignIn` finds id 7 in the store and clears first. The order matters, because the keys to
  // delete are derived from the id that is still stored.
  expect(Object.fromEntries(computer.store)).toEqual({ memberId: '8', username: 'ben' })

  // The member signs out while the system still asks for permission to encrypt the password.
  const late = credentials.storePassword('pump')
  // `storePassword` has already read id 8 and is waiting for the encryption. When it resumes, the
  // stored id is null instead of 8, so it writes nothing.
  credentials.clear()
  await late
  expect([...computer.store]).toEqual([])
  // The password last kept in memory belongs to member 8, so asking for member 7 must give null.
  computer.store.set('memberId', '7')
  expect(await credentials.readCurrentMemberPassword()).toBeNull()
})

test.each([
  ['as it was', { [plain]: 'pedal' }, 'pedal'],
  ['in a cipher of its own', { [encrypted]: formerCipher }, 'pédale 7'],
  ['both ways', { [plain]: 'pedal', [encrypted]: formerCipher }, 'pedal'],
])('A password that an earlier release stored %s is encrypted at the first read', async (_, stored, password) => {
  const computer = new TestComputer()
  for (const [key, value] of Object.entries({ memberId: '7', ...stored })) computer.store.set(key, value)
  expect(await computer.start().credentials.readCurrentMemberPassword()).toBe(password)
  // The old entries go only after the encrypted one is written. With both old forms present, the
  // plain one wins and the cipher isn't even tried.
  expect([...computer.store.keys()]).toEqual(['memberId', safe])
  expect(await computer.start().credentials.readCurrentMemberPassword()).toBe(password)
})

test.each([
  ['without a store of secrets', false, { [plain]: 'pedal' }, 'encryption-unavailable'],
  ['protected under another key', true, { [safe]: formerCipher }, 'cipher-rejected'],
  ['with too few bytes', true, { [encrypted]: 'AAEC' }, 'legacy-cipher-rejected'],
  ['with damaged bytes', true, { [encrypted]: formerCipher.replace('L4=', 'L8=') }, 'legacy-cipher-rejected'],
])("A password that can't be read stays stored: %s", async (_, isUnlocked, stored, failure) => {
  const computer = Object.assign(new TestComputer(), { isUnlocked })
  for (const [key, value] of Object.entries({ memberId: '7', ...stored })) computer.store.set(key, value)
  const before = [...computer.store]
  await expect(computer.start().credentials.readCurrentMemberPassword()).rejects.toMatchObject({ name: 'CredentialStorageError', failure })
  // In the first case the plain password is readable, but the read still rejects because
  // encrypting it fails. Nothing has been deleted by then, so a later start can try again.
  expect([...computer.store]).toEqual(before)
})

test('Of characters above U+00FF, only the lowest byte is sent', () => {
  // "Ł" is U+0141, and its lowest byte 0x41 is "A"; "é" is U+00E9 and stays as it is. Without this
  // reduction `btoa` would throw.
  expect([authToken('ada', ''), authToken('ada', 'Łé')]).toEqual([btoa('ada:'), btoa('ada:Aé')])
})
