import { DateTime } from 'luxon'
import { observable, runInAction } from 'mobx'
import { TestClock } from '../../../core/clock'
import { ready, type Service } from '../../../core/services'
import { GenderId } from '../../../enums/member'
import { AccountFormViewModel } from './account-form'
import { BiometricsFormViewModel } from './biometrics-form'

export const today = DateTime.utc(2026, 6, 14)

/** Simulated member with a profile, for tests and sample screens. `log` lists what was stored and requested, in order. */
export function profileForTests(changes: object = {}, { isOnline = true, hasPlan = false } = {}) {
  const log: unknown[][] = []
  const current = observable(
    {
      firstName: 'Annika',
      lastName: 'Fenn',
      genderId: GenderId.Female,
      ftp: 230,
      isMetric: true,
      weightKg: 70,
      isPrivate: true,
      tzdbIdentifier: 'Europe/Berlin',
      weightUpdated: null,
      dobAssertion: null,
      dateOfBirth: DateTime.utc(1990, 5, 14) as DateTime | null,
      ...changes,
    },
    {},
    { deep: false },
  )
  const answers = { syncMember: async () => true }
  const clock = new TestClock(today.plus({ hours: 9 }).toMillis())
  const services = {
    clock,
    online: { isOnline },
    plans: { hasCurrentOrFuturePlans: hasPlan },
    log: { log() {} },
    members: {
      current,
      todaysDate: today,
      utcToday: today.plus({ hours: 9 }),
      async update(changes: object) {
        log.push(['update', changes])
        runInAction(() => Object.assign(current, changes))
      },
    },
    settings: { value: () => null, addOrUpdate: async (...setting: unknown[]) => void log.push(['setting', ...setting]) },
    sync: {
      syncMember: (...values: unknown[]) => {
        log.push(['sync', ...values])
        return answers.syncMember()
      },
      syncFitnessThresholds: async () => log.push(['sync thresholds']) > 0,
    },
    modals: { openModal: ({ title }: { title?: string }) => void log.push(['dialog', title]), closeModal() {} },
    dialogs: { openModal: (dialog: { componentProps?: any }) => void log.push(['dialog', dialog.componentProps]), closeModal() {} },
  }
  const account = new AccountFormViewModel(services as any)
  const biometrics = new BiometricsFormViewModel(services as any)
  const bound: Service[] = [ready(account, AccountFormViewModel), ready(biometrics, BiometricsFormViewModel)]
  return { account, biometrics, current, log, answers, clock, bound, take: () => log.splice(0) }
}
