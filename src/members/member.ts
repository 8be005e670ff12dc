import { DateTime } from 'luxon'
import { config } from '../core/config'
import { modelOf } from '../db/model'
import { member } from '../db/tables/member'
import { Locale, MemberRole } from '../enums/member'
import { connectedActivityProviders, type ExternalService } from '../enums/services'

/** When the profile, the FTP and the weight were last changed. Of two states the later one counts, to the second. */
export const changeTimes = ['updated', 'ftpUpdated', 'weightUpdated'] as const

/** A rider who has signed in on this computer, with the profile that rides and screens go by. */
export class Member extends modelOf(member) {
  /** The web service may know languages that this version has no texts in. */
  get locale(): Locale | null {
    const locale = this.read('locale') as Locale | null
    return locale === null || Object.values(Locale).includes(locale) ? locale : Locale.English
  }

  /** When watts per kilogram last changed. */
  get ftpPerKgUpdated(): DateTime | null {
    const { ftpUpdated, weightUpdated } = this
    if (!ftpUpdated || !weightUpdated) return ftpUpdated ?? weightUpdated
    return DateTime.max(weightUpdated, ftpUpdated)
  }

  get isAdmin(): boolean {
    return this.hasRole(MemberRole.Admin)
  }

  /** Who hasn't stated a date of birth counts as old enough. */
  get isOfMinimumAgeForGroupWorkout(): boolean {
    return !this.dobAssertion || !this.dateOfBirth || this.dateOfBirth <= DateTime.utc().minus({ years: 13 })
  }

  get canDoGroupWorkout(): boolean {
    return this.isOfMinimumAgeForGroupWorkout
  }

  /** The connected services that take workouts from the calendar. */
  get connectedPushProviders(): ExternalService[] {
    return connectedActivityProviders(this.connectedProviders)
  }

  hasRole(role: MemberRole): boolean {
    return this.roles.includes(textOf(role))
  }
}

export class MemberRoles {
  readonly #roles: ReadonlySet<string>

  constructor(roles: Iterable<string>) {
    this.#roles = new Set(roles)
  }

  get isAdmin(): boolean {
    return this.has(MemberRole.Admin)
  }

  has(role: MemberRole): boolean {
    return this.#roles.has(textOf(role))
  }

  every(roles: readonly MemberRole[]): boolean {
    return roles.every((role) => this.has(role))
  }

  any(roles: readonly MemberRole[]): boolean {
    return roles.some((role) => this.has(role))
  }
}

/** What the web service calls the roles that a build can name. */
const roleTexts: Partial<Record<MemberRole, string>> = {
  [MemberRole.InAppDevices]: config.inAppDevicesRole,
  [MemberRole.InAppDevicesV2]: config.inAppDevicesV2Role,
  [MemberRole.NativeSessionDevices]: config.nativeSessionDevicesRole,
  [MemberRole.ModernUiOnly]: config.modernUiOnlyRole,
}
const textOf = (role: MemberRole): string => roleTexts[role] || role
