import { tmpdir } from 'node:os'
import { expect, test } from 'vitest'
import { demoMember } from '../../standins/web-service/seeds/members'
import { serviceForTests } from '../../standins/web-service/test-client'
import { MessageBus } from '../core/bus/message-bus'
import { core } from '../core/core-services'
import { fill, newContainer, one, ready } from '../core/services'
import { useMachine } from '../platform/machine'
import { beats } from '../platform/node/beat'
import { cipher } from '../platform/node/cipher'
import { thisComputer } from '../platform/node/computer'
import { connections } from '../platform/node/connections'
import { filesUnder } from '../platform/node/files'
import { standaloneMachine } from '../platform/node/node'
import { type CredentialStorage, ICredentialService, ICredentialStorage } from './credentials'
import { MemberApi } from './endpoints/members'
import { http } from './http/transport'
import { api } from './services'

const { running } = serviceForTests()

test("The services of a window can be created, and use the chosen address with the stored member's credentials", async () => {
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
