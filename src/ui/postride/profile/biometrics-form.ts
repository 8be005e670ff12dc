import { runInAction } from 'mobx'
import { translate } from '../../../members/locale/catalog'
import { faults } from './messages'
import { ProfileForm, type ProfileServices } from './profile-form'

/** Form for date of birth and weight, which the detection of an FTP needs. */
export class BiometricsFormViewModel extends ProfileForm {
  constructor(services: ProfileServices) {
    super(services)
    this.followMember((member) => {
      this.showBiometrics(member)
      // Shows errors as soon as the form opens, because an invalid weight or date of birth has led the member here.
      runInAction(() => this.validateFormSync())
    })
  }

  protected get weightFault() {
    const [min, max, fault] = this.isMetric ? [22.67, 226.8, faults.kilograms] : [50, 500, faults.pounds]
    const isPossible = this.weight >= min && this.weight <= max
    return isPossible ? null : translate(fault, { min, max })
  }

  protected get dateOfBirthFault() {
    const { todaysDate } = this.services.members
    const isOldEnough = this.dob?.isValid && todaysDate && this.dob <= todaysDate.minus({ years: 13 })
    return isOldEnough ? null : faults.tooYoung
  }

  async onBlur(): Promise<boolean> {
    if (!(await this.validateForm()) || !this.isDirty || !(await this.#store())) return false
    void this.services.sync.syncMember()
    await this.updateNeedsAdaptationCheck()
    return true
  }

  /** Saves weight and date of birth. Resolves to true once the web service has them. */
  async handleContinue(): Promise<boolean> {
    return (await this.#store()) && (await this.services.sync.syncMember())
  }

  async #store(): Promise<boolean> {
    const { current } = this.services.members
    const now = this.now()
    return !!current && (await this.store(this.biometrics(current, now), now))
  }
}
