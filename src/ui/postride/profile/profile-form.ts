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

/** Base class for forms about the signed-in member. Fields that the member hasn't changed follow the profile. */
export abstract class ProfileForm extends FormModel {
  units = ProfileUnits.Metric
  /** Weight in the units chosen in `units`. */
  @fieldRule<ProfileForm>('validWeight', (_, form) => form.weightFault)
  weight = 0
  @fieldRule<ProfileForm>('validDateOfBirth', (_, form) => form.dateOfBirthFault)
  dob: DateTime | null = null
  /** The member has confirmed a new FTP, so its field shows the confirmation. */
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

  /** Stores the changes when a field loses the focus. Resolves to true if something was stored. */
  abstract onBlur(): Promise<boolean>

  get isMetric(): boolean {
    return this.units === ProfileUnits.Metric
  }

  get weightKg(): number {
    return this.isMetric ? this.weight : this.weight / poundsPerKilogram
  }

  /** Starts following the member. Call it in the subclass's constructor, after all fields are initialised. */
  protected followMember(show: (member: Member) => void) {
    const follow = () => {
      const { current } = this.services.members
      if (current) show(current)
    }
    // Fills the form at once: if it's created while a screen renders, MobX defers `autorun` until after that.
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

  /** Changes the profile in the database; the next sync sends it to the web service. Resolves to true once it's written. */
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
   * Weight and date of birth for the member's row. Each change needs its own timestamp; without it the web service keeps the old value.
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

  /** Marks the member's plan as outdated, as the changed values may lead to other workouts. */
  async updateNeedsAdaptationCheck(): Promise<void> {
    const { plans, settings } = this.services
    if (plans.hasCurrentOrFuturePlans) await settings.addOrUpdate(MemberSettingKey.NeedsAdaptation, true)
  }

  dispose() {
    this.#stopFollowing()
  }
}
