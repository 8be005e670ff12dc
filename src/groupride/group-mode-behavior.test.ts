/*
 * Runs one real player in group mode against a simulated connection and checks how it follows,
 * leads or leaves a group. Tests feed host statuses in through `host`, let seconds pass, and then
 * read the player's state or the messages it raised. Most rules depend on whether this rider's own
 * stage is still null: until then the host's tick and countdown are taken over, afterwards just
 * pausing and continuing. Ramp tests are stricter, as a rider who has begun ignores the host and
 * one who comes late watches.
 */
import { expect, test } from 'vitest'
import { PlayerBehaviorFactory } from '../player/behavior'
import { PlayerStage, PlayerStageType } from '../player/commands'
import { testViewModel } from '../player/view-model/test-view-model'
import { GroupModeBehaviorFactory } from './group-mode-behavior'
import { GroupMessageType, type GroupPlayerStatus } from './protocol'
import { TestBridge } from './test-bridge'

/**
 * These stages travel in a status and appear in `player.stage`. `player.playerStage` uses the
 * separate `PlayerStageType`.
 */
const { Running, Paused } = PlayerStage
/**
 * The status of a host who hasn't begun. The null stage makes a follower who only watches a ramp
 * test take part again.
 */
const waiting: GroupPlayerStatus = {
  countdownSeconds: 6,
  hasCountdownCompletedOnce: false,
  isCountingDown: false,
  stage: null,
  nextTick: 0,
}
/**
 * The stage stays null and the tick 0 during a countdown, so a follower takes over the seconds
 * without seeking.
 */
const counting = (countdownSeconds: number) => ({ ...waiting, isCountingDown: true, countdownSeconds })
/**
 * `nextTick` is the second that the host rides next. A follower who hasn't started seeks to it.
 */
const riding = (nextTick: number, stage = Running) => ({
  ...waiting,
  countdownSeconds: 0,
  hasCountdownCompletedOnce: true,
  stage,
  nextTick,
})

/** Simulates a group ride: one rider has a real player, the other riders are simulated. */
async function testRider({ isHost = false, others = 1, isRampTest = false } = {}) {
  const group = new TestBridge()
  group.setHost(isHost)
  group.others = others
  group.init()
  const world = await testViewModel({
    ride: { course: { isRampTest } },
    mode: 'group',
    services: { behaviorFactories: [new PlayerBehaviorFactory(), new GroupModeBehaviorFactory(group)] },
  })
  // Delivers a status as if the host had sent it. The player reacts before the call returns, so
  // tests can check the result at once.
  const host = (status: GroupPlayerStatus) => group.onRemoteMasterEvent({ code: GroupMessageType.Status, value: status })
  return { ...world, group, host, statuses: () => group.raisedValues(GroupMessageType.Status) as GroupPlayerStatus[] }
}

test("a follower counts down, starts, pauses and continues with the host, and can't do so alone", async () => {
  const { player, host, pass, stand } = await testRider()
  player.play()
  pass(3)
  expect(player.countdown.isCountingDown, 'neither by hand nor on the pedals').toBe(false)
  for (let second = 5; second > 0; second--) {
    host(counting(second))
    expect({ seconds: player.countdown.seconds, playerTextText: player.text?.text }).toEqual({
      seconds: second,
      playerTextText: String(second),
    })
  }
  // The host is one tick ahead of this rider's 0, so the player first seeks to 1 and then starts.
  // The start comes from the host's stage, not from the countdown, which the loop left at 1.
  host(riding(1))
  expect(player.playerStage).toBe(PlayerStageType.Running)
  pass(3)
  // Neither the pause command nor five seconds of standing still may stop a follower while the
  // host rides.
  player.pause()
  stand(5)
  expect(player.playerStage).toBe(PlayerStageType.Running)
  host(riding(5, Paused))
  expect({ playerStage: player.playerStage, playerTextText: player.text?.text }).toEqual({
    playerStage: PlayerStageType.Paused,
    playerTextText: 'Workout Paused',
  })
  // Once a rider has started, only the stage is taken from the host. The host continues at 50, but
  // this rider goes on one second after the tick remembered here.
  const { tickToDisplay } = player
  host(riding(50))
  pass(1)
  expect({ playerStage: player.playerStage, tickToDisplay: player.tickToDisplay }, 'where the rider was').toEqual({
    playerStage: PlayerStageType.Running,
    tickToDisplay: tickToDisplay! + 1,
  })
})

test("a rider who joins later begins at the host's tick", async () => {
  const { player, host, pass } = await testRider()
  // The rider's stage is still null, so the player seeks from 0 to 40 before it takes over the
  // pause. The next status only starts it, and 40 is the first second shown.
  host(riding(40, Paused))
  expect(player.playerStage).toBe(PlayerStageType.Paused)
  host(riding(40))
  pass(1)
  expect({ playerStage: player.playerStage, tickToDisplay: player.tickToDisplay }).toEqual({
    playerStage: PlayerStageType.Running,
    tickToDisplay: 40,
  })
})

test('a rider who joins after the host has finished rides the whole workout, without the host', async () => {
  const { player, host, pass } = await testRider()
  // Following this status would move the rider to second 120, where the host's ride ended. It's
  // ignored, and the rider may start alone.
  host(riding(120, PlayerStage.WorkoutComplete))
  player.play()
  pass(3)
  // The repeated status arrives during the rider's own countdown and must not disturb it. The
  // first recorded tick is therefore 0, not 120.
  host(riding(120, PlayerStage.WorkoutComplete))
  pass(5)
  expect({ stage: player.stage, ticks: player.recordedTicks[0]?.ticks }).toEqual({ stage: Running, ticks: 0 })
})

test('the host sends changes of its status at once', async () => {
  const { player, pass, statuses } = await testRider({ isHost: true })
  // The status is sent as soon as the behavior becomes active, before anything has changed.
  expect(statuses().at(-1)).toMatchObject(waiting)
  player.play()
  // No time passes between the command and this check, so the change can't have waited for the
  // next second.
  expect(statuses().at(-1)).toMatchObject({ isCountingDown: true })
  pass(7)
  expect(statuses().at(-1)).toMatchObject({ stage: Running, isCountingDown: false, hasCountdownCompletedOnce: true })
  player.pause()
  expect(statuses().at(-1)).toMatchObject({ stage: Paused })
})

test('when the host leaves during the countdown, the next host can start a new one', async () => {
  const { player, group, host, pass } = await testRider()
  host(counting(3))
  // The countdown came from the old host, who won't send the rest of it. Becoming host without
  // being cut off cancels it and clears its number from the screen.
  group.setHost(true)
  expect({ isCountingDown: player.countdown.isCountingDown, playerText: player.text }).toEqual({ isCountingDown: false, playerText: null })
  player.play()
  pass(8)
  expect(player.playerStage).toBe(PlayerStageType.Running)
})

test.each([
  ['is cut off', 'counts on', Running],
  ['is removed', 'starts anew on the pedals', null],
])('a rider who %s during the countdown %s', async (how, _what, stage) => {
  const { player, group, host, pass } = await testRider()
  host(counting(3))
  // This must be set before the rider becomes host. The reaction to the new role runs at once and
  // reads it to decide between counting on and cancelling.
  group.cutOff = how === 'is cut off'
  if (group.cutOff) group.setHost(true)
  else player.setMode('default')
  // Three seconds were left. The rider who was cut off has now counted them down and rides, while
  // the countdown of the removed rider was cancelled.
  pass(3)
  expect(player.stage).toBe(stage)
  pass(7)
  expect(player.stage).toBe(Running)
})

test.each([
  // A host's ride may be over while others still ride: after an outage the first rider to return becomes the host.
  ['has finished', riding(100, PlayerStage.WorkoutComplete)],
  ["hasn't begun", waiting],
])('while the host %s, riders can pause and continue by themselves', async (_what, resting) => {
  const { player, host } = await testRider()
  host(riding(1, Paused))
  player.play()
  expect(player.stage).toBe(Paused)
  // Neither status changes the stage: the finished host is ignored, and a null stage leads to
  // neither a pause nor a start. The rider stays paused, but the next `play` is accepted.
  host(resting)
  player.play()
  expect(player.stage).toBe(Running)
  player.pause()
  expect(player.stage).toBe(Paused)
})

test("a finished ride ignores the host's pause", async () => {
  const { player, host, sentTypes } = await testRider()
  host(riding(1))
  player.save()
  const { text } = player
  // Sets aside what the ride has sent so far, so that the check below sees only the reaction to
  // the host's pause.
  sentTypes()
  host(riding(60, Paused))
  expect({ sentTypes: sentTypes(), playerText: player.text }).toEqual({ sentTypes: [], playerText: text })
})

test('in a ramp test riders no longer follow the host once they have begun', async () => {
  const { player, host, pass, dialogs } = await testRider({ isRampTest: true })
  // Tick 0 still counts as the start of the test. With a later tick, this rider would only watch.
  host(riding(0))
  pass(2)
  host(riding(5, Paused))
  expect(player.playerStage).toBe(PlayerStageType.Running)
  player.pause()
  expect({ playerStage: player.playerStage, title: dialogs.title }).toEqual({
    playerStage: PlayerStageType.Paused,
    title: 'Finished Testing?',
  })
})

test('a rider who joins after the start of a ramp test can only watch', async () => {
  const { player, host, dialogs } = await testRider({ isRampTest: true })
  host(riding(30))
  expect({ isSpectating: player.isSpectating, playerStage: player.playerStage, title: dialogs.title }).toEqual({
    isSpectating: true,
    playerStage: null,
    title: 'Test in Progress',
  })
  dialogs.press('Okay')
  // A rider who watches ignores further statuses, so the dialog doesn't open again.
  host(riding(31))
  player.play()
  expect({ playerStage: player.playerStage, title: dialogs.title }).toEqual({ playerStage: null, title: null })
  player.setMode('default')
  expect({ isSpectating: player.isSpectating, keyboardInputDisabled: player.keyboardInputDisabled }, 'removed from the room').toEqual({
    isSpectating: false,
    keyboardInputDisabled: false,
  })
})

test("a rider who is removed while the devices page is open can't control the ride by keys there", async () => {
  const { player } = await testRider()
  player.navigateToDevices()
  // Leaving group mode usually gives the keys back to the player, but the devices page still
  // covers it. They return when the rider navigates back.
  player.setMode('default')
  expect(player.keyboardInputDisabled).toBe(true)
  player.navigateToWorkoutPlayer()
  expect(player.keyboardInputDisabled).toBe(false)
})

test('a rider who was too late for a ramp test can take part in the next one, as host or follower', async () => {
  for (const isHost of [true, false]) {
    const { player, group, host } = await testRider({ isRampTest: true })
    host(riding(30))
    // Becoming host before the start is enough to take part again. A follower instead needs a
    // status in which the host hasn't begun.
    if (isHost) group.setHost(true)
    else host(waiting)
    expect(player.isSpectating).toBe(false)
  }
})

test.each([
  [1, { isSpectating: true, canLeaveGroupRampTest: false }],
  [0, { isSpectating: false, canLeaveGroupRampTest: true }],
])('giving up a ramp test with %i others in the room', async (others, state) => {
  const { player } = await testRider({ isRampTest: true, others })
  player.behavior.onDiscardingIncompleteRampTest()
  expect(player).toMatchObject(state)
})

test('leaving a ride leaves the room, and the others ride on without a pause', async () => {
  const { player, host, group, dialogs } = await testRider()
  host(riding(1))
  // Forgets earlier messages, so that the request to leave can only come from the steps below.
  group.raised.length = 0
  player.onEndWorkoutClick({ navigateAway() {} })
  expect({ title: dialogs.title, playerStage: player.playerStage }).toEqual({
    title: 'Leave Workout',
    playerStage: PlayerStageType.Running,
  })
  dialogs.press('Save & Close')
  expect(group.raised).toContainEqual({ code: GroupMessageType.RiderRequestedLeaveWorkout })
})

test('closing the window before the start notifies the others first', async () => {
  const { handleClose, window, group, time } = await testRider()
  handleClose()
  expect({
    closed: window.closed,
    raisedCount: group.raised.filter(({ code }) => code === GroupMessageType.RiderRequestedLeaveWorkout).length,
  }).toEqual({ closed: 0, raisedCount: 1 })
  // The window closes in a timer, after the message has gone out. Passing no time at all is enough
  // to run it.
  time.pass(0)
  expect(window.closed).toBe(1)
})

test('disposing the player ends the connection, unless a newer one has begun', async () => {
  const { player, group } = await testRider()
  player.dispose()
  expect({ waiting: group.time.waiting, remoteMasterStatusEventListener: group.remoteMasterStatusEventListener }).toEqual({
    waiting: 0,
    remoteMasterStatusEventListener: undefined,
  })
  const next = await testRider()
  // Begins a newer connection on the same bridge. The behavior remembers the connection it was
  // activated with and ends only that one, so the newer one's timers must still wait after
  // `dispose`.
  next.group.init()
  next.player.dispose()
  expect(next.group.time.waiting).toBe(2)
})

test('each ridden second is sent with its target and the summary of its interval', async () => {
  const { host, pass, group } = await testRider()
  // The rider joins at second 60, so the first ridden second is sent as `t: 60`, not 0.
  host(riding(60))
  pass(1)
  const raised = (code: GroupMessageType) => group.raised.findLast((message) => message.code === code)
  expect(raised(GroupMessageType.Tick)).toMatchObject({ value: { t: 60, tLW: 100, tRW: 180, tLP: 50, tRP: 90 } })
  expect(raised(GroupMessageType.IntervalSummary)).toMatchObject({ value: { sT: 60, eT: 100, n: 'Tempo', f: false } })
})
