import { tmpdir } from 'node:os'
import { expect, test } from 'vitest'
import { demoMember } from '../../standins/web-service/seeds/members'
import { serviceForTests } from '../../standins/web-service/test-client'
import { MessageBus } from '../core/bus/message-bus'
import { core } from '../core/core-services'
import { fill, newContainer, one, ready } from '../core/services'
import { beats } from '../platform/beat'
import { cipher } from '../platform/cipher'
import { thisComputer } from '../platform/computer'
import { connections } from '../platform/connections'
import { filesUnder } from '../platform/files'
import { useMachine } from '../platform/machine'
import { standaloneMachine } from '../platform/node'
import { type CredentialStorage, ICredentialService, ICredentialStorage } from './credentials'
import { MemberApi } from './endpoints/members'
import { http } from './http/transport'
import { api } from './services'

const { running } = serviceForTests()

test("a window's services find each other, and reach the chosen service as the stored member", async () => {
  const { username, password } = demoMember
  const storage: CredentialStorage = {
    readMemberId: () => 5,
    readUsername: () => username,
    readCurrentMemberPassword: async () => password,
    buildAuthToken: async () => btoa(`${username}:${password}`),
  }
  const members = { computer: thisComputer, files: filesUnder(tmpdir()), cipher, http, connections, beats, sqlite: () => Promise.reject() }
  useMachine(standaloneMachine(members, { atStart: { 'get-http-client-endpoint': running().url } }))
  const services = fill(newContainer(), core, [one(MessageBus, []), ready(storage, ICredentialStorage)], api)
  for (const { token } of api) expect(services.get(token)).toBeTypeOf('object')

  await services.get(ICredentialService).init()
  expect((await services.get(MemberApi).get()).data.Username).toBe(username)
})
