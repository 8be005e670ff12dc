import { DateTime } from 'luxon'
import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { MessageBus } from '../core/bus/message-bus'
import { EntityChangeManager } from '../db/changes'
import { modelOf } from '../db/model'
import { repositoryOf } from '../db/repositories'
import { type MemberSetting, memberSetting } from '../db/tables/member'
import { type SurveyResponse, surveyResponse } from '../db/tables/rides'
import { createTestDatabase } from '../db/test-database'
import { EntityStoreService } from './entity-store'

vi.spyOn(console, 'debug').mockImplementation(() => {})
const log = vi.spyOn(console, 'log').mockImplementation(() => {})

const connection = await createTestDatabase()
const bus = new MessageBus()

class Survey extends modelOf(surveyResponse) {}
class Setting extends modelOf(memberSetting) {}

/** Each call stands for another process. */
function open(memberId: number | null = 7) {
  const credentials = observable({ memberId })
  const changes = new EntityChangeManager(bus, console.error)
  const surveys = new (repositoryOf(surveyResponse))(connection, changes)
  const settings = new (repositoryOf(memberSetting))(connection, changes, () => credentials.memberId)

  class SurveyStore extends EntityStoreService<SurveyResponse, Survey> {
    protected override createDomainEntity = (row: SurveyResponse) => new Survey(row)
    protected override get syncCommandName() {
      return 'SurveyResponse'
    }
  }
  class SettingStore extends EntityStoreService<MemberSetting, Setting> {
    protected override createDomainEntity = (row: MemberSetting) => new Setting(row)
    protected override get isMemberScoped() {
      return true
    }
    override fetch(selection = {}) {
      return super.fetch({ ...selection, filter: { memberId: this.memberId! } })
    }
    protected override canAddOrUpdateEntity(row: MemberSetting) {
      return row.memberId === this.memberId
    }
  }
  return {
    credentials,
    surveys: new SurveyStore(surveys, bus, credentials, changes),
    settings: new SettingStore(settings, bus, credentials, changes),
  }
}

const at = (second: number) => DateTime.utc(2024, 5, 1, 0, 0, second)
const survey = (id: string, text: string, updated = at(0)) =>
  new Survey({
    id,
    text,
    updated,
    created: at(0),
    isSynchronized: false,
    memberId: 7,
    rpeSurveyElementId: 1,
    struggleReasonSurveyElementId: null,
  })
const setting = (id: string, memberId: number, value: unknown) =>
  new Setting({ id, memberId, value, updated: at(0), isSynchronized: false })

test('a store keeps one object for each row and follows other processes', async () => {
  const [here, there] = [open().surveys, open().surveys]
  await there.save(survey('a', 'one'), survey('b', 'two'), survey('c', 'three'))
  await vi.waitFor(() => expect(here.entityList).toHaveLength(3))
  const a = await here.get('a')
  expect(a).toBe(here.entities.get('a'))

  // An older row that was written all the same is what the database has now.
  await there.addOrUpdateEntity(survey('a', 'older', at(0).minus({ days: 1 })))
  await vi.waitFor(() => expect(a?.text).toBe('older'))
  await there.deleteByIdBatch(['b'])
  await vi.waitFor(() => expect(here.entityList.map((entity) => entity.id)).toEqual(['a', 'c']))
})

test('an object that is newer by a second is not overwritten by one that merely comes along', () => {
  const { surveys } = open()
  const held = surveys.setEntity(survey('x', 'held', at(5)))
  expect(surveys.setEntity(survey('x', 'earlier', at(4)))).toBe(held)
  expect(held.text).toBe('held')
  expect(log).toHaveBeenCalledWith(
    'DomainService - SurveyResponse - in memory copy is newer than source',
    'x',
    '2024-05-01T00:00:05.000Z',
    '2024-05-01T00:00:04.000Z',
  )
  surveys.setEntity(survey('x', 'same second', at(5).plus(900)))
  expect(held.text).toBe('same second')
})

test('loads of one store are one', async () => {
  const { surveys } = open()
  const reads = vi.spyOn(surveys, 'fetch')
  const loads = [surveys.load(), surveys.reload({ id: 'nothing' }), surveys.load()]
  expect(surveys.loading).toBe(true)
  await Promise.all(loads)
  expect([reads.mock.calls.length, surveys.loaded, surveys.loading]).toEqual([1, true, false])
  reads.mockRejectedValueOnce(new Error('disk'))
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  await surveys.reload()
  expect(error).toHaveBeenCalledWith(new Error('disk'))
  expect([surveys.loaded, surveys.loading]).toEqual([false, false])
})

test("what was asked for one member never lands in another's store", async () => {
  const { settings, credentials } = open()
  await settings.save(setting('volume', 7, 1), setting('volume', 8, 2), setting('name', 7, 'Ana'))
  settings.unloadService()
  const late = [settings.reload(), settings.get('name'), settings.findOrAddEntityWhile(settings.captureOwnership(), { id: 'new' })]
  runInAction(() => (credentials.memberId = 8))
  settings.unloadService()
  await settings.reload()
  await Promise.all(late)
  expect(settings.entityList.map((entity) => [entity.memberId, entity.value])).toEqual([[8, 2]])
  expect(settings.loadedMemberId).toBe(8)

  // The other member's row of the same id goes; this one stays.
  await open(7).settings.deleteByIdBatch(['volume'])
  await new Promise((done) => setTimeout(done, 20))
  expect(settings.entities.get('volume')?.value).toBe(2)
})

test('a store shows how far its sync is', async () => {
  const { surveys } = open()
  const metadata = { name: 'SurveyResponse', isCalendarRelated: false }
  const progress = (percentage: number) => ({ complete: 0, total: 0, inProgress: 0, message: '', percentage })
  const seen: unknown[] = []
  const publish = async (message: Parameters<typeof bus.publish>[0]) => {
    await bus.publish(message)
    seen.push([surveys.syncing, surveys.syncProgress])
  }
  await publish({ type: 'sync-started', metadata })
  await publish({ type: 'sync-progress', metadata, info: progress(0.333) })
  await publish({ type: 'sync-progress', metadata: { ...metadata, name: 'Plan' }, info: progress(0.5) })
  await publish({ type: 'sync-progress', metadata, info: progress(1.2) })
  await publish({ type: 'sync-completed', metadata })
  expect(seen).toEqual([
    [true, 0],
    [true, 34],
    [true, 34],
    [true, 100],
    [false, 0],
  ])
})
