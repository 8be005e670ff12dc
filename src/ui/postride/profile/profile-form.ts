import { DateTime } from 'luxon'
import { autorun, computed, makeObservable, observable, observableRef, runInAction, untracked } from 'mobx'
import type { OnlineService } from '../../../api/online'
import { type Clock, systemClock } from '../../../core/clock'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { MemberRow } from '../../../db/tables/member'
import { roundTo } from '../../../domain/helpers/numbers'
import { unitConversions } from '../../../domain/helpers/units'
import type { Member } from '../../../members/member'
import type { MemberService } from '../../../members/member-service'
import type { MemberSettingService } from '../../../members/member-settings'
import { MemberSettingKey } from '../../../members/setting-keys'
import type { SyncRequests } from '../../../members/sync-requests'
import type { PlanService } from '../../../planning/coaching/current-plans'
import { FormModel } from '../../kit/form-model'
import { fieldRule } from '../../kit/form-rule'
import type { ModalService } from '../../shell/service-modal/modal-service'

export enum ProfileUnits {
  Imperial = 0,
  Metric = 1,
}

export interface ProfileServices {
  readonly members: Pick<MemberService, 'current' | 'update' | 'todaysDate' | 'utcToday'>
  readonly settings: Pick<MemberSettingService, 'value' | 'addOrUpdate'>
  readonly plans: Pick<PlanService, 'hasCurrentOrFuturePlans'>
  readonly sync: Pick<SyncRequests, 'syncMember' | 'syncFitnessThresholds'>
  readonly online: Pick<OnlineService, 'isOnline'>
  readonly modals: Pick<ModalService, 'openModal' | 'closeModal'>
  readonly log: Pick<TaggedLogger, 'log'>
  readonly clock?: Clock
}

const { poundsPerKilogram } = unitConversions

/**
 * Base class for forms that edit the signed-in member's profile. If the profile changes elsewhere, fields without unsaved input show the
 * new values.
 */
export abstract class ProfileForm extends FormModel {
  units = ProfileUnits.Metric
  /** The member's weight in their own unit, kilograms or pounds. */
  @fieldRule<ProfileForm>('validWeight', (_, form) => form.weightFault)
  weight = 0
  @fieldRule<ProfileForm>('validDateOfBirth', (_, form) => form.dateOfBirthFault)
  dob: DateTime | null = null
  /** The member has confirmed a new FTP, so the field for the FTP shows that it's saved. */
  didFtpChange = false
  protected readonly clock: Clock
  #stopFollowing = () => {}

  constructor(readonly services: ProfileServices) {
    super()
    this.clock = services.clock ?? systemClock
    makeObservable(this, {
      units: observable,
      weight: observable,
      dob: observableRef,
      didFtpChange: observable,
      isMetric: computed,
      weightKg: computed,
    })
  }

  protected abstract readonly weightFault: string | null
  protected abstract readonly dateOfBirthFault: string | null

  /** Called when a field loses the focus. Stores the changes, and resolves to true if there were any. */
  abstract onBlur(): Promise<boolean>

  get isMetric(): boolean {
    return this.units === ProfileUnits.Metric
  }

  get weightKg(): number {
    return this.isMetric ? this.weight : this.weight / poundsPerKilogram
  }

  /**
   * Fills the form from the signed-in member's profile, now and after each change. Call it in the subclass's constructor, after all fields
   * are initialised.
   */
  protected followMember(show: (member: Member) => void) {
    const follow = () => {
      const { current } = this.services.members
      if (current) show(current)
    }
    // Fills the form without waiting for `autorun`, which MobX defers if the form is created while a screen renders.
    untracked(follow)
    this.#stopFollowing = autorun(follow)
  }

  protected showBiometrics({ isMetric, weightKg, dateOfBirth }: Member) {
    this.initializeValue('units', isMetric ? ProfileUnits.Metric : ProfileUnits.Imperial)
      .initializeValue('weight', isMetric ? weightKg : roundTo(weightKg * poundsPerKilogram, 1))
      .initializeValue('dob', dateOfBirth)
  }

  setDidFtpChange(didChange: boolean) {
    runInAction(() => (this.didFtpChange = didChange))
  }

  protected now(): DateTime {
    return DateTime.fromMillis(this.clock.now(), { zone: 'utc' })
  }

  /** Stores changes of the profile in the database; the next sync sends them to the web service. Resolves to true once they are stored. */
  protected async store(changes: Partial<MemberRow>, timestamp: DateTime): Promise<boolean> {
    const { members, log } = this.services
    try {
      await members.update(changes, { timestamp, sync: false })
      return true
    } catch (error) {
      log.log('The profile could not be stored', error)
      return false
    }
  }

  /**
   * Returns the columns for weight and date of birth. Each change needs a new timestamp; without it the web service keeps the old value.
   */
  protected biometrics(member: Member, now: DateTime): Partial<MemberRow> {
    const { dob: dateOfBirth, weightKg, isMetric } = this
    return {
      dateOfBirth,
      weightKg,
      isMetric,
      dobAssertion: dateOfBirth?.toMillis() === member.dateOfBirth?.toMillis() ? member.dobAssertion : now,
      weightUpdated: weightKg === member.weightKg ? member.weightUpdated : now,
    }
  }

  /** Stores that the member's training plan should be adapted, as the changed profile may lead to other workouts. */
  async updateNeedsAdaptationCheck(): Promise<void> {
    const { plans, settings } = this.services
    if (plans.hasCurrentOrFuturePlans) await settings.addOrUpdate(MemberSettingKey.NeedsAdaptation, true)
  }

  dispose() {
    this.#stopFollowing()
  }
}
