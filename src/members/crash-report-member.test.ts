/*
 * Sends a hand-made profile through an observable holder and listens on a real message bus for the
 * record that comes out. Publisher and consumer share that bus, and the steps build on each other:
 * nobody is signed in, then a member appears, then two fields of that member change.
 */
import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { BusValueConsumer } from '../core/bus/bus-values'
import { MessageBus } from '../core/bus/message-bus'
import { GenderId } from '../enums/member'
import { publishCrashReportMember } from './crash-report-member'
import type { Member } from './member'

test('Crash reports contain the profile of the signed-in member', () => {
  const bus = new MessageBus()
  const members = observable({ current: null as Member | null })
  const heard = vi.fn()
  new BusValueConsumer('RaygunMemberCustomDataFromMainRenderer', bus).whenValue(heard)
  const end = publishCrashReportMember(members, bus)
  expect(heard).not.toHaveBeenCalled()
  const profile = {
    email: 'ada@example.com',
    genderId: GenderId.NonBinary,
    firstName: 'Ada',
    lastName: 'L',
    username: 'ada',
    ftp: 230,
    weightKg: 61.5,
    wheelCircumference: 2096,
    isCadenceTriggeringPermitted: true,
    isMetric: false,
    isWorkoutTextHidden: true,
    isWorkoutTextSoundMuted: true,
    isSoundMuted: false,
  }
  // MobX turns the assigned plain object into an observable copy. Later edits must go through
  // `members.current`, because a change to `profile` itself would reach no observer.
  runInAction(() => (members.current = profile as Member))
  expect(heard).toHaveBeenLastCalledWith({
    Email: 'ada@example.com',
    Gender: 'Non-binary',
    FirstName: 'Ada',
    LastName: 'L',
    Name: 'ada',
    Ftp: '230',
    WeightKg: '61.5',
    WheelCirc: '2096',
    CadenceTrigger: 'true',
    ShowText: 'false',
    IsMetric: 'false',
    IsSoundMuted: 'true',
  })
  // 99 has no entry among the gender names, so `Gender` becomes an empty text.
  runInAction(() => Object.assign(members.current!, { ftp: 240, genderId: 99 }))
  expect(heard).toHaveBeenLastCalledWith(expect.objectContaining({ Ftp: '240', Gender: '' }))
  end()
})
