import { expect, test } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { DefaultLogger } from '../core/logging/default-logger'
import { CredentialService } from './credentials'

const stored = { id: 5 as number | null, password: 'pedal' as string | Error }
const password = async () => {
  if (stored.password instanceof Error) throw stored.password
  return stored.password
}
const storage = {
  readMemberId: () => stored.id,
  readUsername: () => 'mia',
  readCurrentMemberPassword: password,
  buildAuthToken: async () => `token of ${await password()}`,
}

function start() {
  const tokens: (string | null)[] = []
  const credentials = new CredentialService({ setAuthToken: (token) => tokens.push(token) }, storage, new DefaultLogger('test'))
  return { tokens, credentials }
}

test('Requests carry the credentials of the signed-in member until the sign-out', async () => {
  const { tokens, credentials } = start()
  const bus = new MessageBus()
  credentials.followSignIns(bus)
  await credentials.init()
  expect(credentials).toMatchObject({ memberId: 5, username: 'mia', password: 'pedal', isAuthorized: true, isInitialized: true })

  await bus.publish({ type: MessageType.RequestLogout })
  expect(credentials).toMatchObject({ memberId: null, username: null, isAuthorized: false })
  stored.id = 7
  await bus.publish({ type: MessageType.DidLogin, id: 7 })
  await expect.poll(() => credentials.memberId).toBe(7)

  // The member signs out while `init` still reads the password.
  const late = credentials.init()
  await bus.publish({ type: MessageType.RequestLogout })
  await late
  expect(credentials.memberId).toBeNull()
  expect(tokens).toEqual(['token of pedal', null, 'token of pedal', null])
})

test("A member whose password can't be read is still known", async () => {
  stored.password = new Error('locked')
  const { credentials } = start()
  await credentials.init()
  expect(credentials).toMatchObject({ memberId: 7, isAuthorized: false, isInitialized: true, credentialLoadFailed: true })
})
