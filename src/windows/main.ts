import './window.css'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { config } from '../core/config'
import { getContainer } from '../core/services'
import { stores } from '../domain/window-services'
import { LanguageService, TranslationService } from '../members/locale/language-services'
import { MemberService } from '../members/member-service'
import { SyncServiceProxy } from '../sync/service/sync-service-proxy'
import { connect, member, memberIsKnown } from './services'

export const services = [member, stores]

export async function start() {
  await connect()
  await memberIsKnown()
  // From now on, screens, rows and log are in the member's language.
  for (const service of [TranslationService, LanguageService]) getContainer().get<object>(service)
  void getContainer().get(SyncServiceProxy).syncFull()
}

export function show() {
  const messageBus = getContainer().get(MessageBus)
  document.getElementById('root')!.innerHTML = `
    <main>
      <h1>${config.productName}</h1>
      <p></p>
      <output></output>
      <button>Log Out</button>
    </main>`
  const { firstName, lastName } = getContainer().get(MemberService).loggedInMember
  document.querySelector('p')!.textContent = `${firstName} ${lastName}`
  document.querySelector('button')!.onclick = () => void messageBus.publish({ type: MessageType.RequestLogout })
  messageBus.subscribe(MessageType.AppLoadFromLink, ({ path }) => {
    document.querySelector('output')!.textContent = `Opened by a link to ${path}`
  })
  void messageBus.publish({ type: MessageType.FirstRender })
}
