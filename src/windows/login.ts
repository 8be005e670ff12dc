import './window.css'
import { autorun } from 'mobx'
import { ICredentialService } from '../api/credentials'
import { HttpClient, type HttpError } from '../api/http/client'
import { OnlineService } from '../api/online'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { config } from '../core/config'
import { logger } from '../core/logging/tagged-logger'
import { getContainer, one } from '../core/services'
import { MemberRepository } from '../db/repositories'
import { StoredCredentials } from '../members/credential-storage'
import { RequestStatus } from '../members/enums/services'
import { MemberLoginService } from '../members/login-service'
import { MemberSyncService } from '../members/member-sync'
import { ISyncService } from '../members/sync-requests'
import { connect, member } from './services'

export const services = [
  member,
  [
    one(MemberLoginService, [
      StoredCredentials,
      HttpClient,
      OnlineService,
      MemberRepository,
      MemberSyncService,
      ISyncService,
      MessageBus,
      logger('MemberService'),
    ]),
  ],
]

export async function start() {
  await connect()
  // This window outlasts the member's own.
  getContainer().get(ICredentialService).followSignIns(getContainer().get(MessageBus))
}

export function show() {
  const services = getContainer()
  const [login, online] = [services.get(MemberLoginService), services.get(OnlineService)]
  const root = document.getElementById('root')!
  root.innerHTML = `
    <form>
      <h1>${config.productName}</h1>
      <p role="alert"></p>
      <label for="username">Username/Email</label>
      <input id="username" autocomplete="off" spellcheck="false" required>
      <label for="password">Password</label>
      <input id="password" type="password" autocomplete="off" required>
      <button>Log In</button>
      <small>Version ${config.version}</small>
    </form>
    <div class="spinner" role="status" aria-label="Signing in"></div>`
  const [form, spinner] = [root.querySelector('form')!, root.querySelector('.spinner')!]
  const [username, password] = form.querySelectorAll('input')
  let submitted = ''

  form.onsubmit = (event) => {
    event.preventDefault()
    submitted = password!.value
    void login.logIn(username!.value, submitted)
  }
  services.get(MessageBus).subscribe(MessageType.RequestLogout, () => form.reset())
  autorun(() => {
    root.replaceChildren(login.autoLoggingIn || login.isLoggedIn ? spinner : form)
    username!.focus()
  })
  autorun(() => {
    form.querySelector('button')!.disabled = login.status === RequestStatus.Pending
    const failure = login.error ? failureText(login.error as HttpError, submitted) : ''
    form.querySelector('p')!.textContent = online.isOnline ? failure : 'No Internet - Please connect to the internet.'
  })
  void login.autoLogIn()
}

function failureText({ status }: HttpError, password: string): string {
  if (status === 401 && /[^\0-\xff]/.test(password)) return "Your password has characters that can't be used here. Please change it."
  if (status === 401) return 'The username or password you entered is incorrect. Please try again.'
  if (status === 404) return "The sign-in service wasn't found. Please try again later."
  if (status === 500) return 'The server has a problem. Please try again later.'
  return 'Something went wrong, please try again.'
}
