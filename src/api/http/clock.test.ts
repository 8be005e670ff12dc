import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import { serviceForTests } from '../../../standins/web-service/test-client'
import { clientFor } from '../test-client'
import { clockShift, correctClock } from './clock'

const { running } = serviceForTests()

test("today is the web service's day, and the computer's again when its clock is right", async () => {
  const minutesAhead = async (clock: number) => {
    running().set({ clock })
    await clientFor(running().url).get('v1/ping')
    return Math.round((DateTime.now().toMillis() - Date.now()) / 60_000) || 0
  }
  expect([await minutesAhead(3600), await minutesAhead(-86_400), await minutesAhead(4)]).toEqual([60, -1440, 0])
})

test('late answers and times without their fraction move nothing', () => {
  const now = 1_700_000_000_000
  const shiftAfter = (date: number, asked: number, answered: number) => {
    correctClock(new Date(now + date).toUTCString(), now + asked, now + answered)
    return clockShift()
  }
  expect([shiftAfter(60_000, -20, 0), shiftAfter(60_900, 880, 900), shiftAfter(90_000, 25_000, 55_000)]).toEqual([60_000, 60_000, 60_000])
  expect([shiftAfter(0, -20, 0), shiftAfter(-25_000, -30_000, 0), shiftAfter(Number.NaN, 0, 0)]).toEqual([0, 0, 0])
})
