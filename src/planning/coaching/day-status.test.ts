import { DateTime } from 'luxon'
import { observable, runInAction } from 'mobx'
import { beforeAll, expect, test } from 'vitest'
import { demoMember } from '../../../standins/web-service/seeds/members'
import { serviceForTests } from '../../../standins/web-service/test-client'
import { DayStatusColorsEndpoint } from '../../api/endpoints/day-status-colors'
import { clientFor } from '../../api/test-client'
import { DefaultLogger } from '../../core/logging/default-logger'
import { DayColor } from '../../enums/coaching'
import { DayStatusService } from './day-status'

const requests: string[] = []
const { running } = serviceForTests({ log: (line) => requests.push(line), now: () => Date.parse('2026-03-10T20:00:00Z') })
/** Sets the member's time zone to UTC. By default it's that of this computer, and in New Zealand the date would be a day later. */
beforeAll(() => void running().member(demoMember.username, { tzdbIdentifier: 'UTC' }))

/** First and last days of the periods that were requested from the web service since the last call. */
const periods = () => requests.splice(0).map((line) => [...line.matchAll(/Date=([\d-]{10})/g)].map(([, day]) => day).join(' to '))

function open() {
  const today = DateTime.utc(2026, 3, 10)
  const members = observable({ memberId: 7 as number | null, todaysDate: today }, {}, { deep: false })
  const settings = observable({ isOn: true, value: (): any => settings.isOn })
  const endpoint = new DayStatusColorsEndpoint(clientFor(running().url, demoMember.username, demoMember.password))
  const online = observable({ isOnline: false })
  const days = new DayStatusService(endpoint, members, settings, online, new DefaultLogger('test'))
  periods()
  return { days, members, settings, online, today }
}

test('a red day is red on the date that the service has written, in every time zone', async () => {
  const { days, settings, today } = open()
  running().set({ scene: 'red-day' })
  await days.refresh()
  running().set({ scene: null })
  const colors = ['America/Los_Angeles', 'Pacific/Auckland'].map((zone) =>
    [9, 10, 11].map((day) => days.getDayStatus(DateTime.fromObject({ year: 2026, month: 3, day }, { zone }))?.color),
  )
  const { Green, Red } = DayColor
  expect(colors).toEqual([[Green, Red, Green], [Green, Red, Green]]) // biome-ignore format: one line a zone
  expect({ isRedDayToday: days.isRedDayToday, isYellowDayToday: days.isYellowDayToday }).toEqual({
    isRedDayToday: true,
    isYellowDayToday: false,
  })
  runInAction(() => (settings.isOn = false))
  periods()
  expect({ fetchDayStatus: await days.fetchDayStatus(today), isRedDayToday: days.isRedDayToday, periods: periods() }).toEqual({
    fetchDayStatus: null,
    isRedDayToday: false,
    periods: [],
  })
})

test('the first request covers a year, and another year is loaded when the calendar comes near its start', async () => {
  const { days, today } = open()
  const start = today.minus({ years: 1 })
  const read = async (day: DateTime) => {
    await days.fetchPeriodStatuses(day)
    return periods()
  }
  expect(await read(today)).toEqual(['2025-03-10 to 2026-03-25'])
  expect([await read(start.plus({ weeks: 5 })), await read(start.plus({ weeks: 3 }))]).toEqual([[], ['2024-03-10 to 2025-03-10']])
  expect(days.getDayStatus(start.minus({ months: 6 }))?.color).toBe(DayColor.Green)
})

test('a failed request keeps the known statuses, and callers do not wait for the next one', async () => {
  const { days, today, members } = open()
  await days.refresh()
  running().set({ fail: 500 })
  await days.refresh()
  running().set({ fail: null, delay: 50, scene: 'red-day' })
  expect((await days.fetchDayStatus(today))?.color).toBe(DayColor.Green)
  await expect.poll(() => days.isRedDayToday).toBe(true)
  running().set({ delay: 0, scene: null })
  runInAction(() => (members.memberId = null))
  expect(days.getDayStatus(today)).toBeNull()
})

test('the status of today is loaded as soon as the service can be reached, and again for the next member', async () => {
  const { days, members, online } = open()
  running().set({ scene: 'red-day' })
  runInAction(() => (online.isOnline = true))
  await expect.poll(() => days.isRedDayToday).toBe(true)
  runInAction(() => (members.memberId = 8))
  expect(days.isRedDayToday).toBe(false)
  await expect.poll(() => days.isRedDayToday).toBe(true)
  running().set({ scene: null })
})
