import { DateTime } from 'luxon'
import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { DefaultLogger } from '../../core/logging/default-logger'
import { CustomPlanDiscipline } from '../../enums/calendar'
import { MemberSettingKey } from '../../members/setting-keys'
import { PlanService } from './current-plans'

const planFrom = (id: string, start: string, end: string, more = {}) => ({
  id,
  name: id,
  start: `${start}T00:00:00.000Z`,
  end: `${end}T00:00:00.000Z`,
  discipline: CustomPlanDiscipline.RoadFtp,
  adHocPlanId: null,
  ...more,
})

function open(answer: () => Promise<object[]>) {
  const members = observable({ memberId: 7 as number | null, todaysDate: DateTime.utc(2026, 3, 4) }, {}, { deep: false })
  const online = observable({ isOnline: true })
  const addOrUpdate = vi.fn(async () => {})
  const getCurrent = vi.fn(answer)
  const plans = new PlanService(members, online, { getCurrent }, { addOrUpdate }, new DefaultLogger('test'))
  const names = () => plans.memberPlans.map(({ name }) => name)
  return { members, online, addOrUpdate, getCurrent, plans, names }
}

test('a plan is current until its last day, inclusive', async () => {
  const { members, plans, names, addOrUpdate } = open(async () => [
    planFrom('over', '2026-01-05', '2026-03-03'),
    planFrom('next', '2026-03-05', '2026-05-31', { discipline: CustomPlanDiscipline.OlympicTriathlon }),
    planFrom('last day', '2026-02-02', '2026-03-04', { discipline: CustomPlanDiscipline.AdHocPlan, adHocPlanId: 101 }),
  ])
  await plans.refresh()
  expect({ names: names(), currentPlanName: plans.currentPlan?.name, isAdhocPlan: plans.isAdhocPlan }).toEqual({
    names: ['next', 'last day'],
    currentPlanName: 'last day',
    isAdhocPlan: true,
  })
  expect([plans.isAdhocPlanByPlanId(101), plans.isAdhocPlanByPlanId(102)]).toEqual([true, false])
  expect(['next', 'last day', 'over'].map((id) => plans.isTriathlonPlanByCustomPlanId(id))).toEqual([true, false, false])
  runInAction(() => (members.todaysDate = DateTime.utc(2026, 3, 5)))
  expect({ names: names(), currentPlanName: plans.currentPlan?.name }).toEqual({ names: ['next'], currentPlanName: 'next' })
  expect(addOrUpdate).not.toHaveBeenCalled()
})

test('without plans nothing needs to be adapted; after a failed request the known plans stay', async () => {
  const { plans, names, addOrUpdate, getCurrent } = open(async () => [])
  await plans.refresh()
  expect(addOrUpdate).toHaveBeenCalledWith(MemberSettingKey.NeedsAdaptation, false, expect.anything())
  getCurrent.mockResolvedValueOnce([planFrom('new', '2026-03-02', '2026-05-31')])
  await plans.refresh()
  getCurrent.mockRejectedValueOnce(new Error('away'))
  await plans.refresh()
  expect(names()).toEqual(['new'])
})

test('only the answer to the latest request counts, and none after a sign-out', async () => {
  const answers: ((plans: object[]) => void)[] = []
  const { members, online, plans, names } = open(() => new Promise((resolve) => answers.push(resolve)))
  await vi.waitFor(() => expect(answers.length).toBe(1))
  runInAction(() => (online.isOnline = false))
  const waiting = plans.refresh()
  runInAction(() => (online.isOnline = true))
  await vi.waitFor(() => expect(answers.length).toBe(2))
  answers[1]!([planFrom('new', '2026-03-02', '2026-05-31')])
  await waiting
  answers[0]!([planFrom('old', '2026-03-02', '2026-05-31')])
  await Promise.resolve()
  expect(names()).toEqual(['new'])

  const late = plans.refresh()
  await vi.waitFor(() => expect(answers.length).toBe(3))
  runInAction(() => (members.memberId = null))
  answers[2]!([planFrom('of another', '2026-03-02', '2026-05-31')])
  await late
  expect(names()).toEqual([])
})
