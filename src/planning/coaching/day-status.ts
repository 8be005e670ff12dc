import { DateTime } from 'luxon'
import { computed, makeObservable, observable, reaction, runInAction, when } from 'mobx'
import type { DayStatus, DayStatusColorsEndpoint } from '../../api/endpoints/day-status-colors'
import type { OnlineService } from '../../api/online'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { utcDateOnly } from '../../domain/helpers/dates'
import { DayColor } from '../../enums/coaching'
import type { MemberService } from '../../members/member-service'
import type { MemberSettingService } from '../../members/member-settings'
import { MemberSettingKey } from '../../members/setting-keys'

/**
 * Knows on which days the member should rest or take it easy, which the calendar shows as red and yellow days. Methods take a day as the
 * calendar shows it, whatever its time zone.
 */
export class DayStatusService {
  /** For each day, whether the member should rest. The keys are dates such as "2026-03-04". */
  readonly #days = observable.map<string, DayStatus>({}, { deep: false })
  /** First day for which it's known whether the member should rest; null before the first load. */
  #start: DateTime | null = null
  #firstLoad: Promise<void> | null = null
  #hasFailed = false
  /** Number that rises each time the loaded days are cleared. An answer to a request from before that is ignored. */
  #generation = 0

  constructor(
    private readonly endpoint: DayStatusColorsEndpoint,
    private readonly members: Pick<MemberService, 'memberId' | 'todaysDate'>,
    private readonly settings: Pick<MemberSettingService, 'value'>,
    private readonly online: Pick<OnlineService, 'isOnline'>,
    private readonly log: TaggedLogger,
  ) {
    makeObservable(this, { isRedDayToday: computed, isYellowDayToday: computed })
    const follow = (memberId: number | null) => {
      this.clearStatusMap()
      if (memberId !== null) void this.#loadToday(memberId)
    }
    reaction(() => members.memberId, follow, { fireImmediately: true })
  }

  get isDayStatusEnabled(): boolean {
    return this.settings.value(MemberSettingKey.isDayStatusEnabled)
  }

  get isRedDayToday(): boolean {
    return this.#colorOfToday === DayColor.Red
  }

  get isYellowDayToday(): boolean {
    return this.#colorOfToday === DayColor.Yellow
  }

  /** Tells whether the member should rest on a day. Null until that is loaded, and always for members who have switched this advice off. */
  getDayStatus(day: DateTime): DayStatus | null {
    return (this.isDayStatusEnabled && this.#days.get(day.toISODate()!)) || null
  }

  async fetchDayStatus(day: DateTime): Promise<DayStatus | null> {
    await this.fetchPeriodStatuses(day)
    return this.getDayStatus(day)
  }

  /**
   * Loads the advice to rest for the days around `shownDay`. If that fails, what was loaded before stays. Callers don't wait for the next
   * attempt then, which may take just as long.
   */
  async fetchPeriodStatuses(shownDay: DateTime): Promise<void> {
    if (!this.isDayStatusEnabled || this.#firstLoad) return
    const day = utcDateOnly(shownDay)
    if (!this.#start) {
      const load = this.#loadFirst(day, this.#generation)
      this.#firstLoad = load
      if (!this.#hasFailed) await load
    } else if (day < this.#start.plus({ weeks: 5 })) {
      const generation = this.#generation
      const end = this.#start
      const start = DateTime.min(day, end).minus({ years: 1 })
      if ((await this.#load(start, end, generation)) && start < this.#start) this.#start = start
    }
  }

  /** Loads the advice to rest again after a ride, which changes how tired the member is on the following days. */
  async refresh(): Promise<void> {
    this.#startAnew()
    if (this.members.todaysDate) await this.fetchPeriodStatuses(this.members.todaysDate)
  }

  clearStatusMap() {
    this.#startAnew()
    this.#hasFailed = false
    runInAction(() => this.#days.clear())
  }

  /** Fetches the member's settings for the advice to rest, in the web service's format. */
  async fetchMemberConfig(): Promise<unknown> {
    return (await this.endpoint.getMemberConfig()).setting
  }

  async updateMemberConfig(setting: unknown): Promise<unknown> {
    return (await this.endpoint.setMemberConfig(setting)).setting
  }

  get #colorOfToday(): DayColor | undefined {
    const { todaysDate } = this.members
    return todaysDate ? this.getDayStatus(todaysDate)?.color : undefined
  }

  /**
   * Loads right after sign-in whether the member should rest today. So a hard workout brings a warning even if the calendar wasn't opened
   * yet.
   */
  async #loadToday(memberId: number) {
    const { members, online } = this
    await when(() => members.memberId !== memberId || (online.isOnline && members.todaysDate !== null))
    if (members.memberId === memberId) await this.fetchPeriodStatuses(members.todaysDate!)
  }

  #startAnew() {
    this.#generation++
    this.#start = null
    this.#firstLoad = null
  }

  /** Loads the first days. They always include today, also when the calendar opens on another month. */
  async #loadFirst(day: DateTime, generation: number) {
    const today = this.members.todaysDate ?? day
    const start = DateTime.min(day, today).minus({ years: 1 })
    const isLoaded = await this.#load(start, DateTime.max(day, today).plus({ weeks: 2, days: 1 }), generation)
    if (generation !== this.#generation) return
    this.#firstLoad = null
    this.#hasFailed = !isLoaded
    if (isLoaded) this.#start = start
  }

  /** `end` is exclusive. */
  async #load(start: DateTime, end: DateTime, generation: number): Promise<boolean> {
    try {
      const known = new Map((await this.endpoint.get(start, end)).map((status) => [status.date.slice(0, 10), status]))
      if (generation !== this.#generation) return false
      runInAction(() => {
        for (let day = start; day < end; day = day.plus({ days: 1 })) {
          const date = day.toISODate()!
          const status = known.get(date)
          if (status) this.#days.set(date, status)
          else this.#days.delete(date)
        }
      })
      return true
    } catch (error) {
      this.log.log(`loading day status statuses failed ${describeError(error)}`)
      return false
    }
  }
}
