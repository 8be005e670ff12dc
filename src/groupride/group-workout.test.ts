import { expect, test } from 'vitest'
import { demoMember } from '../../standins/web-service/seeds/members'
import { serviceForTests } from '../../standins/web-service/test-client'
import { GroupWorkoutsClient } from '../api/endpoints/group-workouts'
import { RequestSender } from '../api/request-sender'
import { clientFor } from '../api/test-client'
import { GroupWorkoutViewModel } from './group-workout'
import type { RoomConnectionResult } from './protocol'

const { running } = serviceForTests()

/** Creates and joins group rides with a simulated web service. `enter` returns the result of joining the group. */
function testGroups(enter: () => RoomConnectionResult | Promise<RoomConnectionResult> = () => ({ successful: true })) {
  const log: string[] = []
  const downloads: number[] = []
  const room = {
    connectionErrorCodes: [1],
    isWayOpen: false,
    entered: [] as string[],
    checkSocketSuccess: () => room.isWayOpen,
    dispose: () => void room.entered.pop(),
    async joinGroupWorkout({ roomId }: { roomId: string }) {
      room.entered.push(roomId)
      return enter()
    },
  }
  const endpoint = new GroupWorkoutsClient(clientFor(running().url, demoMember.username, demoMember.password))
  const downloader = { downloadWorkoutData: async (id: number) => ({ id: downloads.push(id) }) }
  const member = { canDoGroupWorkout: true }
  const logger = { log: (line: unknown) => void log.push(`${line}`) }
  const groups = new GroupWorkoutViewModel(endpoint, room, downloader, new RequestSender(), { current: member }, logger)
  return { groups, room, log, downloads, member }
}

test('a member with the code can join, even if it was copied with a space', async () => {
  const { groups, room, downloads } = testGroups()
  const { roomId } = await groups.createGroupWorkout(2101)
  const creator = { id: 1001, isAdmin: false, username: 'demo' }
  expect(await groups.joinGroupWorkout(` ${roomId!.toLowerCase()} `)).toEqual({
    type: 'success',
    data: { id: expect.any(String), creator, roomId, workoutId: 2101 },
  })
  expect({ entered: room.entered, downloads }).toEqual({ entered: [roomId], downloads: [2101] })
})

test.each([
  [{ fail: 426 }, 'An update is required to access this feature.'],
  [{ fail: 503 }, 'Error: Could not join Group Workout'],
])('with %o no room is created', async (switches, error) => {
  const { groups, log } = testGroups()
  running().set(switches)
  expect(await groups.createGroupWorkout(2101)).toEqual({ error })
  expect(log[0]).toMatch(`createGroupWorkout got undefined id. response:${switches.fail},`)
  running().set({ fail: null })
})

test('an unknown code gives an error', async () => {
  const { groups, room } = testGroups()
  const message = 'Group workout does not exist'
  expect(await groups.joinGroupWorkout('no/room?')).toEqual({ type: 'error', code: 404, message })
  expect(room.entered).toEqual([])
})

test('a member who is too young gets into no room, even with its code', async () => {
  const { groups, room, member } = testGroups()
  const { roomId } = await groups.createGroupWorkout(2101)
  member.canDoGroupWorkout = false
  expect(await groups.joinGroupWorkout(roomId!)).toEqual({ type: 'error', message: expect.stringContaining('legal age') })
  expect(room.entered).toEqual([])
})

const info = { id: 'channel', creator: { id: 1, isAdmin: false, username: 'ada' }, roomId: 'ROOM', workoutId: 2101 }

test.each<[string, number, boolean, object]>([
  ['full', 32765, true, { message: 'Workout is Full.' }],
  ['gone', 404, true, { message: 'Group workout does not exist' }],
  ['broken', 500, true, { message: 'Server error: Could not join Group Workout' }],
  ['blocked by a firewall', 1, false, { message: 'Error: Could not join Group Workout', portError: true }],
  ['out of reach', 1, true, { message: 'Error: Could not join Group Workout', portError: false }],
  ['silent', 2, false, { message: 'Error: Could not join Group Workout' }],
])("a room that is %s can't be joined, and the error says why", async (_how, errorCode, isWayOpen, error) => {
  const { groups, room } = testGroups(() => ({ successful: false, errorCode }))
  room.isWayOpen = isWayOpen
  expect(await groups.onRoomJoined(info)).toEqual({ type: 'error', code: errorCode, ...error })
  expect(room.entered).toEqual([])
})

test('a member who leaves while joining ends in no room, or in the one that they joined next', async () => {
  const opened: (() => void)[] = []
  const { groups, room } = testGroups(() => new Promise((resolve) => opened.push(() => resolve({ successful: true }))))
  let isWanted = true
  const first = groups.onRoomJoined(info, () => isWanted)
  await expect.poll(() => opened.length).toBe(1)
  isWanted = false
  opened[0]!()
  expect({ type: (await first).type, entered: room.entered }).toEqual({ type: 'error', entered: [] })

  const second = groups.onRoomJoined(info, () => false)
  expect({ type: (await second).type, entered: room.entered }, 'nobody has waited').toEqual({ type: 'error', entered: [] })

  const slow = groups.onRoomJoined(info)
  await expect.poll(() => opened.length).toBe(2)
  const next = groups.onRoomJoined({ ...info, roomId: 'NEXT' })
  await expect.poll(() => opened.length).toBe(3)
  opened[1]!()
  opened[2]!()
  expect([(await slow).type, (await next).type, room.entered.at(-1)]).toEqual(['error', 'success', 'NEXT'])
})
