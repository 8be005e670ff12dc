import { action, computed, makeObservable, observable, observableRef, runInAction } from 'mobx'
import { describeError } from '../core/logging/errors'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { RideSurvey } from '../domain/rides/survey/classification'
import type { RideOutcome } from '../domain/rides/survey/ride-outcome'
import { PerceivedEffort, type SurveyElementStub, sortByKind, surveyOptionOrder } from '../domain/rides/survey/survey-elements'
import type { SurveyResponse, SurveyResponseService } from '../domain/rides/survey/survey-response'
import type { MemberSettingService } from '../members/member-settings'
import { MemberSettingKey } from '../members/setting-keys'
import type { SyncRequests } from '../members/sync-requests'
import type { RideResult, RideResults, SurveyedRide } from './ride-result'

export interface SurveyServices {
  readonly responses: Pick<SurveyResponseService, 'saveSurveyResponseLocally' | 'syncSurveyResponse'>
  readonly settings: Pick<MemberSettingService, 'value' | 'addOrUpdate'>
  readonly sync: Pick<SyncRequests, 'syncMemberSetting' | 'syncProgressionLevels'>
  /** Null for members who are shown nothing after their answer. */
  readonly results: Pick<RideResults, 'resultOf'> | null
  readonly log: TaggedLogger
}

/** Asks how a ride felt and, for some answers, why. */
export class PostWorkoutSurvey {
  selected: SurveyElementStub | null = null
  /** The answer whose reasons are shown. */
  parent: SurveyElementStub | null = null
  /** The selected answer is told in the rider's own words. */
  isOtherSelected = false
  /** Those stay when the rider looks at the options again. */
  ownWords = ''
  /** An answer is on its way. Nothing else is taken from then on. */
  isBusy = false
  /** The rider's own words couldn't be saved. */
  hasFailed = false

  constructor(
    private readonly ride: SurveyedRide,
    private readonly survey: RideSurvey,
    private readonly services: SurveyServices,
    /** Called once. Null when there's nothing to show: the rider has skipped the question, or something went wrong. */
    private readonly onDone: (result: RideResult | null) => void,
    /** For administrators who try the survey with a ride of old, whose answer stays as it is. */
    private readonly isPreview = false,
  ) {
    makeObservable(this, {
      selected: observableRef,
      parent: observableRef,
      isOtherSelected: observable,
      isBusy: observable,
      hasFailed: observable,
      options: computed,
      canSkip: computed,
      canSubmit: computed,
      handleOptionSelect: action,
      handleBack: action,
      handleSkip: action,
    })
    const { surveyType, surveyElementStubs: stubs } = survey
    const reasons = stubs.flatMap(({ children = [] }) => children)
    services.log.log(
      `PostWorkoutSurvey initialized: rideGuid=${ride.rideGuid}, surveyType=${surveyType}, ` +
        `parentOptions=${stubs.length}, childOptions=${reasons.length}`,
    )
  }

  get surveyType(): RideOutcome {
    return this.survey.surveyType
  }

  /** Of the page, in the order in which they are shown. */
  get options(): SurveyElementStub[] {
    return sortByKind(this.parent?.children ?? this.survey.surveyElementStubs).sort(surveyOptionOrder)
  }

  /** Plans can't be adapted to a ride without an answer. */
  get canSkip(): boolean {
    return !this.parent && !this.services.settings.value(MemberSettingKey.ShowAdaptPlan)
  }

  get canSubmit(): boolean {
    return this.selected !== null && (this.parent !== null || !hasReasons(this.selected))
  }

  handleOptionSelect(option: SurveyElementStub) {
    if (this.isBusy) return
    this.selected = option
    if (option.kind === PerceivedEffort.Other) this.isOtherSelected = true
    else if (!this.parent && hasReasons(option)) {
      this.parent = option
      this.selected = null
    }
  }

  /** From the text to the answers, and from the reasons to the efforts. */
  handleBack() {
    if (this.isBusy) return
    this.hasFailed = false
    if (this.isOtherSelected) this.isOtherSelected = false
    else {
      this.parent = null
      this.selected = null
    }
  }

  /** Leads on whatever happens: nobody answers the same question again and again. */
  async handleSubmit(): Promise<void> {
    if (this.canSubmit) await this.#submit((this.selected?.kind === PerceivedEffort.Other && this.ownWords) || null)
  }

  /** Of "Other". The text stays on the screen when it can't be saved. */
  async handleFeedBackSubmit(text: string): Promise<void> {
    if (this.isOtherSelected) await this.#submit(text)
  }

  /** The web service needn't ask about this ride again. */
  handleSkip() {
    if (this.isBusy) return
    this.isBusy = true
    this.services.log.log(`Survey skipped by user. rideGuid=${this.ride.rideGuid}`)
    if (!this.isPreview) void this.#dismiss()
    this.onDone(null)
  }

  async #submit(text: string | null) {
    const { isBusy, parent, ride, selected, services } = this
    if (!selected || isBusy) return
    this.#show({ isBusy: true, hasFailed: false })
    try {
      if (!this.isPreview) await this.#save(selected, text)
    } catch (error) {
      this.#logFailure('Error saving survey response', error)
      if (this.isOtherSelected) this.#show({ isBusy: false, hasFailed: true })
      else this.onDone(null)
      return
    }
    const answer = { option: parent ?? selected, kind: selected.kind }
    const result = services.results?.resultOf(ride, this.surveyType, answer).catch((error) => {
      this.#logFailure('Error working out what an answer brings', error)
      return null
    })
    this.onDone((await result) ?? null)
  }

  /** Whoever has no connection needn't wait: sync sends the answer later. */
  async #save({ elementId }: SurveyElementStub, text: string | null) {
    const { parent, ride, services } = this
    const [effort, reason] = parent ? [parent.elementId, elementId] : [elementId, null]
    const response = await services.responses.saveSurveyResponseLocally(ride.rideGuid, effort, reason, text)
    void this.#send(response)
  }

  /** The answer changes the levels from which the next ride starts, and that may end before the next full sync. */
  async #send(response: SurveyResponse) {
    const { responses, sync } = this.services
    try {
      await responses.syncSurveyResponse(response)
      await sync.syncProgressionLevels()
    } catch (error) {
      this.#logFailure('Error syncing survey response', error)
    }
  }

  async #dismiss() {
    const { ride, services } = this
    try {
      await services.settings.addOrUpdate(MemberSettingKey.DismissSurvey, ride.rideGuid, { sync: false })
      await services.sync.syncMemberSetting(MemberSettingKey.DismissSurvey, true)
    } catch (error) {
      this.#logFailure('Error skipping survey', error)
    }
  }

  #show(state: Pick<PostWorkoutSurvey, 'isBusy' | 'hasFailed'>) {
    runInAction(() => Object.assign(this, state))
  }

  #logFailure(what: string, error: unknown) {
    this.services.log.log(`${what}. Ride guid: ${this.ride.rideGuid}`, describeError(error))
  }
}

const hasReasons = ({ children = [] }: SurveyElementStub) => children.length > 0
