import { expect, test } from 'vitest'
import { PlayerStage } from '../player/commands'
import { GroupMessageType, readGroupMessage } from './protocol'

const { Data, Tick, IntervalSummary, Status, CameraStatus, HostDisableAudioVideo, RiderRequestedLeaveWorkout } = GroupMessageType

const tick = { t: 12, tLP: 50, tRP: 55.5, tLW: 100, tRW: 111, tm: 1_700_000_000 }
const summary = { sT: 0, eT: 300, aP: 201, aTP: 200, aHR: null, aC: 90, n: 'Warm Up', i: true, f: false }
const status = { countdownSeconds: 6, hasCountdownCompletedOnce: false, isCountingDown: false, stage: null, nextTick: 0 }

test.each([
  ['a rider who shares power only', Data, { p: { t: '%', v: 83.33 }, sP: 250 }],
  ['devices without a reading', Data, { c: null, h: null, p: { t: 'w', v: null }, sP: null }],
  ['a second of the workout', Tick, tick],
  ['a player without a course', Tick, null],
  ['an interval', IntervalSummary, summary],
  ['a player that stands', Status, status],
  [
    'a player in a ramp test',
    Status,
    { ...status, stage: PlayerStage.Running, testResult: { ftp: 250, originalFtp: 240, kg: 70 }, liveFtp: 251 },
  ],
  ['what a later application adds', Status, { ...status, mood: 'good' }],
  ['a camera', CameraStatus, true],
  ['a host who mutes', HostDisableAudioVideo, { actorNr: 2, disableAudio: true }],
  ['a rider who leaves', RiderRequestedLeaveWorkout, undefined],
])('understands %s', (_what, code, value) => {
  expect(readGroupMessage(code, value)).toEqual({ code, value })
})

test.each([
  ['no code of ours', 99, { c: 90 }],
  ['power as a text', Data, { p: { t: 'w', v: '250' }, sP: 250 }],
  ['power in horses', Data, { p: { t: 'hp', v: 1 }, sP: 250 }],
  ['nothing', Data, null],
  ['a second before the workout', Tick, { ...tick, t: -1 }],
  ['half a second', Status, { ...status, nextTick: 1.5 }],
  ['an unknown stage', Status, { ...status, stage: 'Dancing' }],
  ['a name that is missing', IntervalSummary, { ...summary, n: undefined }],
  ['a camera of 1', CameraStatus, 1],
  ['a command to nobody', HostDisableAudioVideo, { disableAudio: true }],
])('drops %s', (_what, code, value) => {
  expect(readGroupMessage(code, value)).toBeNull()
})
