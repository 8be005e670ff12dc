import { DateTime } from 'luxon'
import { expect, test } from 'vitest'
import { serviceForTests } from '../../../standins/web-service/test-client'
import { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import { clientFor } from '../test-client'
import { clockShift, correctClock, shareClock } from './clock'

const { running } = serviceForTests()

test("The present time follows the web service's clock, and the computer's once that is right", async () => {
  const minutesAhead = async (clock: number) => {
    running().set({ clock })
    await clientFor(running().url).get('v1/ping')
    return Math.round((DateTime.now().toMillis() - Date.now()) / 60_000) || 0
  }
  expect([await minutesAhead(3600), await minutesAhead(-86_400), await minutesAhead(4)]).toEqual([60, -1440, 0])
})

test("Slow responses and the missing fraction of a second don't change the clock", () => {
  const now = 1_700_000_000_000
  const shiftAfter = (date: number, asked: number, answered: number) => {
    correctClock(new Date(now + date).toUTCString(), now + asked, now + answered)
    return clockShift()
  }
  expect([shiftAfter(60_000, -20, 0), shiftAfter(60_900, 880, 900), shiftAfter(90_000, 25_000, 55_000)]).toEqual([60_000, 60_000, 60_000])
  expect([shiftAfter(0, -20, 0), shiftAfter(-25_000, -30_000, 0), shiftAfter(Number.NaN, 0, 0)]).toEqual([0, 0, 0])
})

test('A clock correction of one process is shared with the others, and published once', () => {
  const bus = new MessageBus()
  const heard: number[] = []
  bus.subscribe(MessageType.ClockShifted, ({ milliseconds }) => heard.push(milliseconds))
  shareClock(bus, 7_200_000)
  expect({ clockShift: clockShift(), heard }).toEqual({ clockShift: 7_200_000, heard: [] })
  void bus.publish({ type: MessageType.ClockShifted, milliseconds: 3_600_000 })
  expect({ clockShift: clockShift(), heard }).toEqual({ clockShift: 3_600_000, heard: [3_600_000] })
  correctClock(new Date(2000).toUTCString(), 2500, 2500)
  expect({ clockShift: clockShift(), heard }).toEqual({ clockShift: 0, heard: [3_600_000, 0] })
})
