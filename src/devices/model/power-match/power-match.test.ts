/*
 * Rides a simulated trainer and power meter through whole workouts and checks which offset comes
 * out. `ride` wires the coordinator to both helpers and closes the loop: the offset of one second
 * sets the power that both devices show in the next. The last two tests also ask a helper
 * directly, with readings that don't react to the offset. Time passes only through `TestClock`, so
 * a minute of riding takes no real time.
 */
import { observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { TestClock } from '../../../core/clock'
import { PowerMatchMode, TrainerMode } from '../../../enums/devices'
import { DeviceViewModel } from '../device-view-model'
import { behavior, logger, testDevice } from '../test-device'
import { PowerMatchCoordinator } from './coordinator'
import { canApplyPowerMatchOffset, PowerMatchOffsetHelper } from './offset-helper'
import { PowerMatchV2Helper } from './v2-helper'

const { Auto, AutoV2, Disable, Manual } = PowerMatchMode
const { Erg, Resistance } = TrainerMode

/** Simulates a ride on a trainer that holds each target by its own measurement, with a power meter that shows another power. */
function ride(mode: PowerMatchMode, meterReads: (trainerWatts: number) => number) {
  const clock = new TestClock()
  const own = behavior({ isTrainer: true, power: 200 })
  const others = behavior({ power: meterReads(200) })
  const [trainer, meter] = [own, others].map((one) => new DeviceViewModel(testDevice(one).device)) as [DeviceViewModel, DeviceViewModel]
  const state = observable({ powerDevice: meter, isWorkoutInErgMode: true, trainerMode: Erg }, {}, { deep: false })
  // With the mode `Disable` this getter hides the trainer, which is how the tests switch power
  // match off in the middle of a ride.
  const registry = observable({
    get trainerWithPowerMatch() {
      return trainer.powerMatch === Disable ? undefined : trainer
    },
  })
  const modes = {
    get isWorkoutInErgMode() {
      return state.isWorkoutInErgMode
    },
    getUserConfiguration: () => state,
  }
  const helpers = [new PowerMatchOffsetHelper(logger), new PowerMatchV2Helper(clock, logger, logger)] as const
  const coordinator = new PowerMatchCoordinator(registry, state, modes, ...helpers, clock)
  trainer.powerMatchChanged(mode, -15)
  const change = (changes: Partial<typeof state>) => runInAction(() => Object.assign(state, changes))
  /** Lets the given number of seconds pass and returns the offset that is then added to the trainer's target. */
  const pass = (seconds: number, target = 200, percent = 80) => {
    let offset = 0
    for (let second = 0; second < seconds; second++) {
      clock.pass(1000)
      offset = coordinator.calculatePowerMatchOffset(target, percent)
      // An offset that would make the target negative is left out, so the simulated trainer then
      // holds the plain target.
      const held = target + (canApplyPowerMatchOffset(target, offset) ? offset : 0)
      // Both readings change in one action, so no observer sees the new trainer power beside the
      // old meter power.
      runInAction(() => Object.assign(own, { power: held }) && Object.assign(others, { power: Math.round(meterReads(held)) }))
    }
    return offset
  }
  return { trainer, meter, change, pass }
}

test.each([
  ['stepwise', Auto, 1.04],
  ['stepwise', Auto, 0.9],
  ['filtered', AutoV2, 1.04],
  ['filtered', AutoV2, 0.9],
])('with the %s offset the power meter shows the target within a minute (mode %i, meter reads %f times the power)', (_, mode, share) => {
  const { trainer, meter, pass } = ride(mode, (watts) => watts * share)
  const learned = pass(60)
  // A meter that reads 1.04 times the power needs an offset near -8 (192 * 1.04 = 199.7), one that
  // reads 0.9 times needs about 22 (222 * 0.9 = 199.8). As offsets and readings are whole watts, 1
  // W of deviation is accepted.
  expect(Math.abs(meter.power! - 200)).toBeLessThanOrEqual(1)
  trainer.powerMatchChanged(Disable)
  // `pass(1)` has to stand before `trainer.power`: properties are evaluated in order, and only
  // that second brings the trainer back to its plain target.
  expect({ pass: pass(1), power: trainer.power }).toEqual({ pass: 0, power: 200 })
  trainer.powerMatchChanged(mode)
  // The offset that was added to the trainer's targets before the reset must be gone.
  expect(Math.abs(pass(1))).toBeLessThan(Math.abs(learned) / 2)
})

test.each<[why: string, change: (one: ReturnType<typeof ride>) => void]>([
  ['the trainer is the power meter', ({ change, trainer }) => change({ powerDevice: trainer })],
  ['the workout sets no targets', ({ change }) => change({ isWorkoutInErgMode: false })],
  ['the rider has chosen a resistance', ({ change }) => change({ trainerMode: Resistance })],
])('there is no offset when %s', (_, change) => {
  const one = ride(Manual, (watts) => watts)
  // The -15 from `powerMatchChanged` shows first that an offset is in use, so the 0 below can only
  // come from the change.
  expect(one.pass(1)).toBe(-15)
  change(one)
  expect(one.pass(1)).toBe(0)
})

test.each([Auto, AutoV2])('a power meter that falls silent before the next interval does not change the offset (mode %i)', (mode) => {
  let lastWatts: number | null = null
  const { trainer, pass } = ride(mode, (watts) => lastWatts ?? watts - 8)
  const learned = pass(60, 150)
  // From here on the meter repeats 150, however hard the trainer brakes. Learning from it would
  // show: with a target of 250 the difference is 100 W, and the stepwise helper would add its
  // largest step of 5 W well within the 15 seconds.
  lastWatts = 150
  pass(15, 250)
  expect(trainer.power).toBe(250 + learned)
})

test('an interval begins with the offset of the last one, but a large offset is reset after a long rest', () => {
  const { pass } = ride(Auto, (watts) => watts - 8)
  // The 8 W are reached in steps of 4, 2, 1 and 1, each being half the mean of the recent
  // differences, rounded. At rest the trainer then holds 108 and the meter shows 100, so nothing
  // more is learned.
  const learned = pass(60)
  const rest = pass(60, 100, 40)
  expect({ learned, rest, pass: pass(1) }).toEqual({ learned: 8, rest: 8, pass: 8 })

  const helper = new PowerMatchOffsetHelper(logger)
  // The first reading only sets the value to compare with. The other 29 give four steps, each
  // limited to 5 W, so the offset is 20. It survives four readings of 20 W and falls to 0 at the
  // fifth, as it is at least 15.
  const offsets = [...Array(30).fill(180), ...Array(5).fill(20)].map((watts) => helper.getOffset(watts, 200, 50))
  expect(offsets.slice(-6)).toEqual([20, 20, 20, 20, 20, 0])
})

test('the filtered offset is reset after a pause, or while the rider does not pedal', () => {
  const clock = new TestClock()
  const helper = new PowerMatchV2Helper(clock, logger, logger)
  const ask = (seconds: number, watts: number) => {
    clock.pass(seconds * 1000)
    return helper.getOffset(watts, watts + 10, 80)
  }
  const learn = () => Array.from({ length: 60 }, () => ask(1, 200)).at(-1)
  // A gap of exactly 10 seconds keeps the offset, 11 seconds reset it. The next call starts again
  // from 0: an error of 10 gives 0.1 * 10 + 0.3 * 10 = 4.
  expect([learn(), ask(10, 200), ask(11, 200), ask(1, 200)]).toEqual([10, 10, 0, 4])
  learn()
  // The mean of the last five readings decides: after four readings of 20 it is still 56, after
  // the fifth it is 20 and thus below 25.
  expect(Array.from({ length: 5 }, () => ask(1, 20)).at(-1)).toBe(0)
})
