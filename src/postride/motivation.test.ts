/*
 * Takes SurveyAnswerState from the open question through a countdown or an answer to its end, on a
 * TestClock that the tests advance. Answers that reach storage are collected in saved, and
 * clock.waiting has to be 0 at the end, so that no timer outlives the question.
 */
import { expect, test } from 'vitest'
import { TestClock } from '../core/clock'
import { MemberRole } from '../enums/member'
import { MemberRoles } from '../members/member'
import { MotivationAnswer, SurveyAnswerState } from './motivation'

const { HighMotivation, Dismissed } = MotivationAnswer

function question(roles = [MemberRole.MotivationSurvey]) {
  const clock = new TestClock(1000)
  const state = new SurveyAnswerState({ roles: new MemberRoles(roles) }, clock)
  const saved: MotivationAnswer[] = []
  const save = async (answer: MotivationAnswer) => void saved.push(answer)
  return { clock, state, saved, save }
}

test('A rider who starts without answering sees the question disappear for good after three seconds', () => {
  const { clock, state } = question()
  expect({ isCountingDown: state.isCountingDown, secondsLeft: state.secondsLeft }).toEqual({ isCountingDown: false, secondsLeft: 3 })
  state.startCountdown()
  // The steps add up to 0, 1, 1000, 2000 and 2999 ms. The state reads the clock once a second and
  // rounds up, so it shows 3 after 1 ms and still 1 at 2999 ms. Calling startCountdown again each
  // time must not extend the deadline.
  const seen = [0, 1, 999, 1000, 999].map((milliseconds) => {
    clock.pass(milliseconds)
    state.startCountdown()
    return state.secondsLeft
  })
  expect({ seen, isMotivationVisible: state.isMotivationVisible }).toEqual({ seen: [3, 3, 2, 1, 1], isMotivationVisible: true })
  clock.pass(1)
  expect({ isMotivationVisible: state.isMotivationVisible, waiting: clock.waiting }).toEqual({ isMotivationVisible: false, waiting: 0 })
  state.startCountdown()
  expect(clock.waiting).toBe(0)
})

test.each([true, false])('An answer is stored once and confirmed, even while the question is disappearing: %s', async (isRiding) => {
  const { clock, state, saved, save } = question()
  if (isRiding) state.startCountdown()
  // If the countdown is running, 100 of its 3000 ms are left. Submitting stops its timer, so the
  // question can't close while the answer is being saved.
  clock.pass(2900)
  const answered = state.submitResponse(HighMotivation, save)
  expect({ isPending: state.isPending, isCountingDown: state.isCountingDown }).toEqual({ isPending: true, isCountingDown: false })
  await Promise.all([answered, state.submitResponse(Dismissed, save)])
  expect(saved).toEqual([HighMotivation])
  // These are 0, 1499, 1500, 1699 and 1700 ms after the confirmation appears. Fading takes the
  // last 200 ms, so it begins at 1700 - 200 = 1500.
  const seen = [0, 1499, 1, 199, 1].map((milliseconds) => {
    clock.pass(milliseconds)
    return [state.showConfirmation, state.isFading]
  })
  expect(seen).toEqual([
    [true, false],
    [true, false],
    [true, true],
    [true, true],
    [false, false],
  ])
  expect({ isMotivationVisible: state.isMotivationVisible, waiting: clock.waiting }).toEqual({ isMotivationVisible: false, waiting: 0 })
})

test("An answer that can't be stored can be given again, without a countdown", async () => {
  const { clock, state, saved, save } = question()
  await state.submitResponse(HighMotivation, () => Promise.reject(new Error('The disk is full')))
  // submissionFailed makes this call do nothing, so the rider has unlimited time to try again.
  state.startCountdown()
  expect({
    isMotivationVisible: state.isMotivationVisible,
    isPending: state.isPending,
    isCountingDown: state.isCountingDown,
    waiting: clock.waiting,
  }).toEqual({ isMotivationVisible: true, isPending: false, isCountingDown: false, waiting: 0 })
  // A dismissal goes straight to complete, without a confirmation, so the clock needn't move.
  await state.submitResponse(Dismissed, save)
  expect({ saved, isMotivationVisible: state.isMotivationVisible }).toEqual({ saved: [Dismissed], isMotivationVisible: false })
})

test('Only members with the role are asked, which administrators need too, and a closed player leaves no timers', async () => {
  const other = question([MemberRole.Admin])
  other.state.startCountdown()
  await other.state.submitResponse(HighMotivation, other.save)
  expect({ isMotivationVisible: other.state.isMotivationVisible, waiting: other.clock.waiting, saved: other.saved }).toEqual({
    isMotivationVisible: false,
    waiting: 0,
    saved: [],
  })

  const { clock, state, saved, save } = question()
  const answered = state.submitResponse(HighMotivation, save)
  // save has already been called at this point, so the answer is kept. When it resolves, change
  // returns early and sets no timer for the confirmation.
  state.dispose()
  await answered
  expect({ saved, waiting: clock.waiting }).toEqual({ saved: [HighMotivation], waiting: 0 })
})
