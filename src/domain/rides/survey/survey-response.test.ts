import { expect, test, vi } from 'vitest'
import { demoMember } from '../../../../standins/web-service/seeds/members'
import { serviceForTests } from '../../../../standins/web-service/test-client'
import { SurveyResponsesEndpoint } from '../../../api/endpoints/surveys'
import { clientFor } from '../../../api/test-client'
import { TestClock } from '../../../core/clock'
import { openTestContext } from '../../test-context'
import { SurveyResponseService } from './survey-response'

const { running, ask } = serviceForTests()

async function open() {
  const { db, signIn } = await openTestContext()
  const clock = new TestClock()
  const lines: string[] = []
  const log: any = { log: (line: string) => lines.push(line), logWithoutIndexing: () => {} }
  const http = clientFor(running().url, demoMember.username, demoMember.password)
  const endpoint = new SurveyResponsesEndpoint(http)
  const start = () => new SurveyResponseService(db, endpoint, log, clock)
  return { clock, db, endpoint, lines, signIn, service: start(), start }
}

const onTheService = async () => (await ask('GET v2/surveyresponses?ids=ride')).body[0]

test('an answer given offline is stored, and sent after reconnecting', async () => {
  const { clock, db, lines, service, start } = await open()
  running().set({ offline: true })
  const answer = await service.saveSurveyResponse('ride', 4, 407, 'Too hot')
  expect(lines).toEqual([expect.stringMatching(/^Survey Response ride could not be PUT to the server upon saving. Error: .+/)])
  const kept = { rpeSurveyElementId: 4, struggleReasonSurveyElementId: 407, text: 'Too hot', memberId: 7 }
  expect((await db.surveyResponses.get('ride'))?.row).toMatchObject({ ...kept, isSynchronized: false })
  const isSynced = service.hasSyncedSurveyResponse('ride')
  expect(service.isPolling).toBe(true)
  clock.pass(5000)
  expect({ isSynced: await isSynced, isPolling: service.isPolling }).toEqual({ isSynced: false, isPolling: false })

  running().set({ offline: false })
  const afterRestart = await start().getSurveyResponse('ride')
  expect(afterRestart).toMatchObject(kept)
  const isSyncedNow = service.hasSyncedSurveyResponse('ride')
  await service.syncSurveyResponse(answer)
  expect(await isSyncedNow).toBe(true)
  const { memberId, ...sent } = kept
  const { updated, ...received } = await onTheService()
  expect(received).toMatchObject({ ...sent, id: 'ride' })
  const row = (await db.surveyResponses.get('ride'))!.row
  expect(row.isSynchronized).toBe(true)
  expect(row.updated.hasSame(answer.updated, 'second')).toBe(true)
  expect(row.updated.toMillis()).toBe(1000 * Math.floor(Date.parse(updated) / 1000))
  expect(row.created.hasSame(answer.created, 'second')).toBe(true)
})

test('an answer that changes during its upload is sent again', async () => {
  const { clock, db, endpoint, service } = await open()
  const first = await service.saveSurveyResponseLocally('ride', 2, null)
  vi.spyOn(endpoint, 'put').mockImplementationOnce(async () => {
    clock.pass(2000)
    await service.saveSurveyResponseLocally('ride', 5, 508)
    return { updated: new Date().toISOString() }
  })
  await service.syncSurveyResponse(first)
  expect((await db.surveyResponses.get('ride'))?.row).toMatchObject({ rpeSurveyElementId: 5, isSynchronized: false })
})

test('members see only their own answers, and nobody can answer while signed out', async () => {
  const { service, signIn } = await open()
  await service.saveSurveyResponseLocally('ride', 2, null)
  signIn(8)
  expect({
    surveyResponse: await service.getSurveyResponse('ride'),
    hasSyncedSurveyResponse: await service.hasSyncedSurveyResponse('ride'),
  }).toEqual({ surveyResponse: null, hasSyncedSurveyResponse: true })
  signIn(null)
  await expect(service.saveSurveyResponse('other', 2, null)).rejects.toThrow('Member must be set before accessing DB')
})
