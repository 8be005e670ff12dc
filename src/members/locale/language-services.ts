import { DateTime, Settings } from 'luxon'
import { compareStructural, computed, makeObservable, observable, reaction, runInAction } from 'mobx'
import { reportError } from '../../core/background-errors'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import { token } from '../../core/services'
import type { SystemInfoProvider } from '../../core/system-info'
import { trackedAction } from '../../core/tracked-action'
import { isLocale, Locale, SupportedLanguages } from '../../enums/member'
import { GlobalSettingKey, type GlobalSettingRepository } from '../global-settings'
import type { MemberService } from '../member-service'
import type { SyncRequests } from '../sync-requests'
import { i18n } from './catalog'

const hasInstructions = (language: string) => SupportedLanguages.some((supported) => supported === language)

/** The locale in which this process formats numbers and dates. It may be one without translations, such as "en-GB". */
export class LocaleService {
  currentLocale: string

  constructor(
    systemInfo: Pick<SystemInfoProvider, 'systemLocale'>,
    private readonly messageBus: MessageBus,
  ) {
    this.currentLocale = systemInfo.systemLocale
    makeObservable(this, { currentLocale: observable })
  }

  onLocaleChange(locale: string) {
    runInAction(() => (this.currentLocale = locale))
    void this.messageBus.publish({ type: MessageType.LocaleChanged, locale })
  }
}

export const ILocaleService = token<LocaleService>('ILocaleService')

/**
 * Provides the language in which the member's workouts and other data are shown: the one in the member's profile or, if there is none, the
 * computer's.
 */
export class LanguageService {
  selectedLanguage: string

  constructor(
    messageBus: MessageBus,
    members: Pick<MemberService, 'current' | 'update'>,
    localeService: Pick<LocaleService, 'currentLocale' | 'onLocaleChange'>,
  ) {
    this.selectedLanguage = members.current?.locale || localeService.currentLocale
    makeObservable(this, { selectedLanguage: observable, hasInstructionsForCurrentLanguage: computed })
    localeService.onLocaleChange(this.selectedLanguage)
    reaction(
      () => members.current?.locale || this.selectedLanguage,
      (language) => {
        if (!members.current?.locale) return
        this.setSelectedLanguage(language)
        localeService.onLocaleChange(language)
        void messageBus.publish(trackedAction('LanguageChanged', language))
        if (!this.hasInstructionsForCurrentLanguage && !members.current.isWorkoutTextHidden)
          void members.update({ isWorkoutTextHidden: true })
      },
    )
  }

  /** Tells whether the instructions in workouts are translated into the selected language. */
  get hasInstructionsForCurrentLanguage(): boolean {
    return hasInstructions(this.selectedLanguage)
  }

  setSelectedLanguage(language: string) {
    runInAction(() => (this.selectedLanguage = language))
  }
}

/** Provides the language of a window's texts and dates. It's stored for the next start. */
export class DefaultLanguageService {
  selectedLanguage: Locale
  /** Resolves once the language that was used before the start has been read and applied. */
  readonly restored: Promise<void>
  #isChosen = false

  constructor(
    private readonly settings: Pick<GlobalSettingRepository, 'find' | 'save'>,
    private readonly systemInfo: Pick<SystemInfoProvider, 'systemLocale'>,
  ) {
    this.selectedLanguage = this.getSystemDefaultLanguage()
    makeObservable(this, { selectedLanguage: observable })
    this.#activate(this.selectedLanguage)
    this.restored = this.#restore().catch(reportError)
  }

  getSystemDefaultLanguage(): Locale {
    const { systemLocale } = this.systemInfo
    return isLocale(systemLocale) ? systemLocale : Locale.English
  }

  changeLanguage(language: Locale) {
    this.#isChosen = true
    if (language === this.selectedLanguage) return
    this.#activate(language)
    void this.#store()
  }

  /** Changes to the language that another window has stored. */
  async refreshLanguage(): Promise<void> {
    const stored = await this.#stored()
    if (stored) this.changeLanguage(stored)
  }

  async #restore() {
    const stored = await this.#stored()
    // The member's own language may have been set while the stored one was read. Then keep and store the member's, even if it's the one
    // with which the window started.
    if (stored && !this.#isChosen) this.#activate(stored)
    else if (stored !== this.selectedLanguage) await this.#store()
  }

  async #stored(): Promise<Locale | undefined> {
    const value = (await this.settings.find(GlobalSettingKey.LastUsedLocale))?.value
    return isLocale(value) ? value : undefined
  }

  async #store() {
    await this.settings.save({ id: GlobalSettingKey.LastUsedLocale, value: this.selectedLanguage, updated: DateTime.utc() })
  }

  /** Changes the language of texts and dates in one transaction, so that no screen mixes two languages. */
  #activate(language: Locale) {
    runInAction(() => {
      this.selectedLanguage = language
      Settings.defaultLocale = language
      i18n.activate(language)
    })
  }
}

/** Keeps the language of the screens the same as the language in the member's profile, whichever changes. */
export class TranslationService {
  constructor(
    private readonly members: Pick<MemberService, 'current' | 'update' | 'updateFromWebService'>,
    private readonly messageBus: MessageBus,
    readonly defaultService: DefaultLanguageService,
    private readonly syncService: Pick<SyncRequests, 'syncTranslations'>,
    private readonly systemInfo: Pick<SystemInfoProvider, 'systemLocale'>,
    private readonly log: TaggedLogger,
  ) {
    reaction(
      () => members.current && { id: members.current.id, locale: members.current.locale },
      (member) => {
        if (member?.locale) void this.changeLanguage(member.locale, false)
        else if (member) this.checkSystemLocale()
      },
      { fireImmediately: true, equals: compareStructural },
    )
    messageBus.subscribe(MessageType.WebViewMessage, ({ data }) => {
      if (data.msg === 'locale-changed' && isLocale(data.locale)) void this.#followWebPage(data.locale)
    })
  }

  get selectedLanguage(): Locale {
    return this.defaultService.selectedLanguage
  }

  /** Tells whether the instructions in workouts are translated into the selected language. */
  get hasInstructionsForCurrentLanguage(): boolean {
    return hasInstructions(this.selectedLanguage)
  }

  /** Changes the language of the screens. With `persist`, it's also stored in the member's profile, here and at the web service. */
  async changeLanguage(language: Locale, persist = true): Promise<void> {
    this.defaultService.changeLanguage(language)
    if (!persist) return
    await this.members.update({ locale: language, isWorkoutTextHidden: !this.hasInstructionsForCurrentLanguage })
    void this.messageBus.publish(trackedAction('LanguageChanged', language))
    this.#fetchTranslations(language)
  }

  refreshLanguage(): Promise<void> {
    return this.defaultService.refreshLanguage()
  }

  /** Removes the language from the member's profile. The screens then use the computer's language, or English if that isn't supported. */
  async resetLocale(): Promise<void> {
    this.defaultService.changeLanguage(Locale.English)
    await this.members.update({ locale: null })
  }

  checkSystemLocale() {
    const { systemLocale } = this.systemInfo
    if (!isLocale(systemLocale)) return
    this.log.log('Setting member locale to system locale', systemLocale)
    void this.changeLanguage(systemLocale)
  }

  async #followWebPage(locale: Locale) {
    if (!this.members.current || this.members.current.locale === locale) return
    await this.members.updateFromWebService({ locale })
    this.#fetchTranslations(locale)
  }

  /** Workouts come with English texts. Their translations are rows of their own, which the sync fetches. */
  #fetchTranslations(language: Locale) {
    if (language !== Locale.English) void this.syncService.syncTranslations()
  }
}
