import { observable, runInAction } from 'mobx'
import { type ReactNode, useState } from 'react'
import { MessageBus } from '../../core/bus/message-bus'
import { fill, newContainer, ready, type Service } from '../../core/services'
import type { MemberRow } from '../../db/tables/member'
import { MemberRole, WorkoutTextSize } from '../../enums/member'
import { GroupPlayerBridge } from '../../groupride/player-bridge'
import { GlobalSettingRepository } from '../../members/global-settings'
import { TranslationService } from '../../members/locale/language-services'
import { type Member, MemberRoles } from '../../members/member'
import { MemberService } from '../../members/member-service'
import { MemberSettingService } from '../../members/member-settings'
import { memberSettingDefaults } from '../../members/setting-keys'
import { INotices, type Notices } from '../../planning/scheduling/calendar-writer'
import { SyncServiceProxy } from '../../sync/service/sync-service-proxy'
import { ServicesContext } from '../shell/use-view-model'
import { standIn } from './devices/test-devices'
import { SettingsNavigation } from './navigation'
import { SettingsStore } from './settings-store'

// Simulated member with settings, for tests and sample screens. `log` lists what was stored.

export function testSettings({ roles = [] as MemberRole[], hasInstructions = true, canDoGroupWorkout = true } = {}) {
  const member = observable({
    id: 7,
    canDoGroupWorkout,
    isAdmin: roles.includes(MemberRole.Admin),
    powerSmoothingPeriod: 3,
    wheelCircumference: 2096,
    isCadenceTriggeringPermitted: true,
    isWorkoutTextHidden: false,
    workoutTextSize: WorkoutTextSize.Medium,
    isWorkoutTextSoundMuted: false,
    isSoundMuted: false,
    intervalBeepVolume: 0.7,
    memberSettings: {},
  })
  const room = observable({ photonClient: undefined as object | undefined })
  const values = observable.map<string, unknown>(memberSettingDefaults)
  const rows = new Set<string>()
  const log: unknown[] = []
  /** Settings that the simulated member has changed on another computer. The next sync brings them. */
  const elsewhere: Partial<typeof member> = {}
  /** If `failure` is set, storing a setting fails with this error. */
  const disk = { failure: null as Error | null }
  const write = async (what: unknown, change: () => void) => {
    if (disk.failure) throw disk.failure
    log.push(what)
    runInAction(change)
    return true
  }
  const members = {
    current: member as unknown as Member,
    roles: new MemberRoles(roles),
    timezoneId: 'Europe/Berlin',
    deprecatedUpdateNonSyncedMemberSetting: async (key: string, value: unknown) => {
      const memberSettings = { ...member.memberSettings, [key]: value }
      await write({ memberSettings }, () => Object.assign(member, { memberSettings }))
    },
    updateAndSyncInBackground: async (changes: Partial<MemberRow>) => void (await write(changes, () => Object.assign(member, changes))),
  }
  const globalSettings = {
    getKey: async (id: number, key: string) => (rows.has(`${key}-${id}`) ? ({} as never) : null),
    setKey: (id: number, key: string) => write(`${key}-${id}`, () => rows.add(`${key}-${id}`)),
    removeKey: (id: number, key: string) => write(`no ${key}-${id}`, () => rows.delete(`${key}-${id}`)),
  }
  const settings = {
    value: (key: string) => values.get(key),
    updated: () => null,
    addOrUpdate: (key: string, value: unknown) => write({ [key]: value }, () => values.set(key, value)),
  }
  const syncMember = async () => {
    runInAction(() => Object.assign(member, elsewhere))
    return true
  }
  const notices: Notices = {
    show: (_, { type, text }) => void log.push(`${type}: ${text}`),
    hide() {},
  }
  const services: Service[] = [
    ready(new MessageBus(), MessageBus),
    standIn(SyncServiceProxy, { syncMember }),
    standIn(MemberService, members),
    standIn(GlobalSettingRepository, globalSettings),
    standIn(MemberSettingService, settings as never),
    standIn(GroupPlayerBridge, room as object),
    ready(notices, INotices),
    standIn(TranslationService, { hasInstructionsForCurrentLanguage: hasInstructions }),
  ]
  return { member, elsewhere, members, room, globalSettings, values, log, notices, disk, services }
}

type TestSettings = ReturnType<typeof testSettings>

interface WithSettingsProps {
  given?: TestSettings
  /** Called when the settings are first shown, to open a page or change a setting. */
  open?: (navigation: SettingsNavigation, store: SettingsStore) => void
  /** Called instead of restarting the application. */
  relaunch?: () => void
  children?: ReactNode
}

export function WithSettings({ given, open, relaunch, children }: WithSettingsProps) {
  const [container] = useState(() => {
    const { members, globalSettings, notices, services } = given ?? testSettings()
    const log = { logWithIndexing() {} }
    const via = { invoke: async () => relaunch?.() as never }
    const navigation = new SettingsNavigation()
    const store = new SettingsStore(members, globalSettings, new MessageBus(), notices, log, undefined, via)
    open?.(navigation, store)
    return fill(newContainer(), services, [ready(navigation, SettingsNavigation), ready(store, SettingsStore)])
  })
  return <ServicesContext value={container}>{children}</ServicesContext>
}
