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

/** Form and state of the sign-in page. */
export class SignInViewModel extends FormModel {
  username = ''
  password = ''
  /** Password of the last attempt. The field may have changed since. */
  submittedPassword = ''
  /** The main window is about to replace this one. */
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

  /** Clears the input of the previous member. Their language stays, as it's probably still their computer. */
  init() {
    this.updateModel('username', '').updateModel('password', '').updateModel('submittedPassword', '')
    void this.language.refreshLanguage()
  }

  /** Disables the form: a member is signed in, or a stored sign-in is being tried. */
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

  /** Steps shown during sign-in. Empty once the main window is ready: after a sign-out, this window would briefly show its old content. */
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
