import { computed, makeObservable, observable, runInAction } from 'mobx'
import { FtpChangeSource } from '../../../domain/ftp'
import { GenderId } from '../../../enums/member'
import { translate } from '../../../members/locale/catalog'
import type { Member } from '../../../members/member'
import { genderNames } from '../../../members/messages'
import { MemberSettingKey } from '../../../members/setting-keys'
import { fieldRule } from '../../kit/form-rule'
import type { ModalStore } from '../../kit/modal/modal-store'
import { faults } from './messages'
import { ProfileForm, type ProfileServices } from './profile-form'
import { UpdateFtpModal } from './update-ftp-modal'

export enum ProfilePrivacy {
  Private = 0,
  Public = 1,
}

const { Female, Male, NonBinary, Custom, PreferNotToSay } = GenderId

export const genderOptions = () => [Female, Male, NonBinary, Custom, PreferNotToSay].map((id) => ({ id, name: translate(genderNames[id]) }))

const isFrom1To1000 = (value: number) => value >= 1 && value <= 1000
const isWritten = (text: string | null) => !!text

export interface AccountFormServices extends ProfileServices {
  readonly dialogs: Pick<ModalStore, 'openModal' | 'closeModal'>
}

/**
 * Form for the member's whole profile. The application doesn't show it yet. Each field is saved when it loses the focus; a new FTP has to
 * be confirmed first.
 */
export class AccountFormViewModel extends ProfileForm {
  /** True while a change of the profile is being sent to the web service. */
  isSyncingMember = false
  gender: GenderId | null = null
  @fieldRule<AccountFormViewModel>('minLength', (text, { gender }) => (gender !== Custom || isWritten(text) ? null : faults.genderText))
  genderCustomText: string | null = null
  dateFormatPreference: string | null = null
  privacy = ProfilePrivacy.Private
  @fieldRule('range', (watts) => (isFrom1To1000(watts) ? null : faults.ftp))
  ftp = 0
  @fieldRule('minLength', (text) => (isWritten(text) ? null : faults.firstName))
  firstName = ''
  @fieldRule('minLength', (text) => (isWritten(text) ? null : faults.lastName))
  lastName = ''
  timezone = ''
  declare readonly services: AccountFormServices
  #stopThresholds = () => {}

  constructor(services: AccountFormServices) {
    super(services)
    makeObservable(this, {
      isSyncingMember: observable,
      gender: observable,
      genderCustomText: observable,
      dateFormatPreference: observable,
      privacy: observable,
      ftp: observable,
      firstName: observable,
      lastName: observable,
      timezone: observable,
      isPrivate: computed,
    })
    this.followMember((member) => this.#show(member))
  }

  get current(): Member | null {
    return this.services.members.current
  }

  get genders() {
    return genderOptions()
  }

  get isPrivate(): boolean {
    return this.privacy === ProfilePrivacy.Private
  }

  protected get weightFault() {
    return isFrom1To1000(this.weight) ? null : faults.weight
  }

  protected get dateOfBirthFault() {
    const { utcToday } = this.services.members
    const isPossible = this.dob?.isValid && this.dob >= utcToday.startOf('year').minus({ years: 100 }) && this.dob <= utcToday
    return isPossible ? null : faults.dateOfBirth
  }

  #show(member: Member) {
    const { settings } = this.services
    this.showBiometrics(member)
    this.initializeValue('gender', member.genderId)
      .initializeValue('genderCustomText', settings.value(MemberSettingKey.GenderCustomText))
      .initializeValue('dateFormatPreference', settings.value(MemberSettingKey.DateFormatPreference))
      .initializeValue('privacy', member.isPrivate ? ProfilePrivacy.Private : ProfilePrivacy.Public)
      .initializeValue('ftp', member.ftp)
      .initializeValue('firstName', member.firstName)
      .initializeValue('lastName', member.lastName)
      .initializeValue('timezone', member.tzdbIdentifier)
  }

  async onBlur(): Promise<boolean> {
    const { current } = this
    if (!(await this.validateForm()) || !this.isDirty || !current) return false
    if (this.ftp !== current.ftp) {
      this.handleFtpUpdate()
      return false
    }
    const now = this.now()
    const { firstName, lastName, gender: genderId, isPrivate, timezone: tzdbIdentifier } = this
    const changes = { ...this.biometrics(current, now), firstName, lastName, genderId, isPrivate, tzdbIdentifier }
    const hasOtherTimes = tzdbIdentifier !== current.tzdbIdentifier
    if (!(await this.store(changes, now))) return false
    void this.#sync(hasOtherTimes)
    await this.updateNeedsAdaptationCheck()
    return true
  }

  /** Asks the member to confirm a new FTP, because their levels in the training zones depend on it. */
  handleFtpUpdate() {
    const { dialogs } = this.services
    const cancel = () => {
      if (this.current) this.updateModel('ftp', this.current.ftp)
      dialogs.closeModal()
    }
    const confirm = () => {
      dialogs.closeModal()
      void this.#changeFtp()
    }
    dialogs.openModal({
      component: UpdateFtpModal,
      componentProps: { primaryAction: confirm, secondaryAction: cancel },
      onDismiss: cancel,
      testId: 'updateFtpModal',
    })
  }

  async #changeFtp() {
    const { sync } = this.services
    const now = this.now()
    if (!(await this.store({ ftp: this.ftp, ftpUpdated: now, ftpSource: FtpChangeSource.ManualProfile }, now))) return
    void this.#sync()
    this.setDidFtpChange(true)
    // Fetches the heart rate and power thresholds after five seconds, because the web service first has to compute them from the new FTP.
    this.#stopThresholds()
    this.#stopThresholds = this.clock.after(5000, () => void sync.syncFitnessThresholds())
    await this.updateNeedsAdaptationCheck()
  }

  async #sync(hasOtherTimes = false) {
    this.setIsSyncingMember(true)
    await this.services.sync.syncMember(hasOtherTimes)
    this.setIsSyncingMember(false)
  }

  handleGenderCustomTextUpdate(text: string): Promise<void> {
    return this.services.settings.addOrUpdate(MemberSettingKey.GenderCustomText, text)
  }

  handleDateFormatPreferenceUpdate(value: string): Promise<void> {
    return this.services.settings.addOrUpdate(MemberSettingKey.DateFormatPreference, value)
  }

  setIsSyncingMember(isSyncing: boolean) {
    runInAction(() => (this.isSyncingMember = isSyncing))
  }

  override dispose() {
    super.dispose()
    this.#stopThresholds()
  }
}
