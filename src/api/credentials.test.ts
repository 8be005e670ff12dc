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

test('requests carry the credential of whoever signs in, until they sign out', async () => {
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

  // The password comes when its member has already gone.
  const late = credentials.init()
  await bus.publish({ type: MessageType.RequestLogout })
  await late
  expect(credentials.memberId).toBeNull()
  expect(tokens).toEqual(['token of pedal', null, 'token of pedal', null])
})

test('a member whose password the system keeps back is still known', async () => {
  stored.password = new Error('locked')
  const { credentials } = start()
  await credentials.init()
  expect(credentials).toMatchObject({ memberId: 7, isAuthorized: false, isInitialized: true, credentialLoadFailed: true })
})
