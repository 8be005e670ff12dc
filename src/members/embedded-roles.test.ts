/*
 * Loads the store from a stub service that either answers or rejects, and checks which roles
 * remain.
 */
import { expect, test } from 'vitest'
import { EmbeddedRolesStore } from './embedded-roles'
import type { Member } from './member'

const stored = { roles: ['Admin', 'EmbeddedCareer'] } as Member

// The prefix is case-sensitive, so "embeddedPlans" is dropped, and "NotEmbedded" doesn't start
// with it. With neither service nor member the set is empty, yet the store still counts as loaded.
test.each([
  ['the web service', { Roles: ['EmbeddedCalendar', 'embeddedPlans', 'NotEmbedded'] }, stored, ['EmbeddedCalendar']],
  ["the member's row when the service is away", undefined, stored, ['EmbeddedCareer']],
  ['nobody', undefined, null, []],
])('The roles for embedded web pages come from %s', async (_, data, current, expected) => {
  const get = async () => (data ? ({ data } as never) : Promise.reject(new Error('offline')))
  const store = new EmbeddedRolesStore({ current }, { get }, { log: () => {} })
  expect(store.isLoaded).toBe(false)
  await store.load()
  expect([store.isLoaded, [...store.embeddedRoles], store.hasAnyRole()]).toEqual([true, expected, expected.length > 0])
})
