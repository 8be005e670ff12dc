import { computed, makeObservable, observable } from 'mobx'
import type { HttpError } from '../../../api/http/client'
import type { OnlineService } from '../../../api/online'
import type { MessageBus } from '../../../core/bus/message-bus'
import { MessageType } from '../../../core/bus/message-type'
import { RequestStatus } from '../../../enums/services'
import { translate } from '../../../members/locale/catalog'
import type { DefaultLanguageService } from '../../../members/locale/language-services'
import { MainWindowError, type MemberLoginService } from '../../../members/login-service'
import { FormModel } from '../../kit/form-model'
import { messages } from './messages'

/** View model of the sign-in page, with what the member has typed. */
export class SignInViewModel extends FormModel {
  username = ''
  password = ''
  /** The password that was last sent to the web service. The member may have changed the field since. */
  submittedPassword = ''
  /** The main window is ready and about to replace the sign-in window. */
  isMainWindowDrawn = false

  constructor(
    private readonly login: Pick<MemberLoginService, 'status' | 'error' | 'isLoggedIn' | 'autoLoggingIn' | 'logIn'>,
    private readonly online: Pick<OnlineService, 'isOnline'>,
    private readonly language: Pick<DefaultLanguageService, 'refreshLanguage'>,
    messageBus: MessageBus,
  ) {
    super()
    makeObservable(this, {
      username: observable,
      password: observable,
      submittedPassword: observable,
      isMainWindowDrawn: observable,
      errorMessage: computed,
    })
    messageBus.subscribe(MessageType.RequestLogout, () => this.init())
    messageBus.subscribe(MessageType.FirstRender, () => this.updateModel('isMainWindowDrawn', true))
  }

  /** Clears the form after a sign-out. The language stays, as the computer probably still belongs to the same member. */
  init() {
    this.updateModel('username', '').updateModel('password', '').updateModel('submittedPassword', '')
    void this.language.refreshLanguage()
  }

  /** Whether the form is disabled, because a member is signed in or is being signed in with stored credentials. */
  get isBusy(): boolean {
    return this.login.autoLoggingIn || this.login.isLoggedIn
  }

  get loggingIn(): boolean {
    return this.login.status === RequestStatus.Pending
  }

  get isComplete(): boolean {
    return this.username !== '' && this.password !== ''
  }

  /** The web service supports only the first 256 characters of Unicode in passwords. */
  get submittedPasswordIsUnsupported(): boolean {
    return /[^\0-\xff]/.test(this.submittedPassword)
  }

  get errorMessage(): string {
    const { error } = this.login
    if (error instanceof MainWindowError) return translate(messages.notOpened)
    if (!this.online.isOnline) return translate(messages.noInternet)
    return error ? translate(this.#messageFor((error as Partial<HttpError>).status)) : ''
  }

  /**
   * Lines that tell the progress of the sign-in. Empty once the main window is ready. Otherwise this window would briefly show them again
   * after a sign-out.
   */
  get loadingMessages(): string[] {
    const { signingIn, updatingCareer, settingUpCalendar } = messages
    return this.isMainWindowDrawn ? [] : [signingIn, updatingCareer, settingUpCalendar].map((message) => translate(message))
  }

  logIn() {
    this.updateModel('submittedPassword', this.password).updateModel('isMainWindowDrawn', false)
    void this.login.logIn(this.username, this.password)
  }

  #messageFor(status: number | undefined): string {
    if (status === 401) return this.submittedPasswordIsUnsupported ? messages.unsupportedPassword : messages.refused
    if (status === 404) return messages.serviceNotFound
    return status === 500 ? messages.serverError : messages.failed
  }
}
