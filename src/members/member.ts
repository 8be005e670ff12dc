import { DateTime } from 'luxon'
import { config } from '../core/config'
import { modelOf } from '../db/model'
import { member } from '../db/tables/member'
import { Locale, MemberRole } from '../enums/member'
import { connectedActivityProviders, type ExternalService } from '../enums/services'

/**
 * The fields with the times when the profile, the FTP and the weight were last changed. When two profiles are merged, the one with the
 * later time wins, compared by whole seconds.
 */
export const changeTimes = ['updated', 'ftpUpdated', 'weightUpdated'] as const

/** A member who has signed in on this computer, with the profile that rides and screens use. */
export class Member extends modelOf(member) {
  /** The member's language. Languages that this version doesn't support become English. */
  get locale(): Locale | null {
    const locale = this.read('locale') as Locale | null
    return locale === null || Object.values(Locale).includes(locale) ? locale : Locale.English
  }

  /** The time when the FTP per kilogram of weight last changed. */
  get ftpPerKgUpdated(): DateTime | null {
    const { ftpUpdated, weightUpdated } = this
    if (!ftpUpdated || !weightUpdated) return ftpUpdated ?? weightUpdated
    return DateTime.max(weightUpdated, ftpUpdated)
  }

  get isAdmin(): boolean {
    return this.hasRole(MemberRole.Admin)
  }

  /** Tells whether the member may join group workouts. Only members who have entered a date of birth less than 13 years ago may not. */
  get isOfMinimumAgeForGroupWorkout(): boolean {
    return !this.dobAssertion || !this.dateOfBirth || this.dateOfBirth <= DateTime.utc().minus({ years: 13 })
  }

  get canDoGroupWorkout(): boolean {
    return this.isOfMinimumAgeForGroupWorkout
  }

  /** The other companies' services that the member has connected and that receive workouts from the calendar. */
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

/** Other names that the web service uses for some of the members' roles. They come from the build's settings. */
const roleTexts: Partial<Record<MemberRole, string>> = {
  [MemberRole.InAppDevices]: config.inAppDevicesRole,
  [MemberRole.InAppDevicesV2]: config.inAppDevicesV2Role,
  [MemberRole.NativeSessionDevices]: config.nativeSessionDevicesRole,
  [MemberRole.ModernUiOnly]: config.modernUiOnlyRole,
}
const textOf = (role: MemberRole): string => roleTexts[role] || role
