import { ICredentialService } from '../api/credentials'
import { HttpClient } from '../api/http/client'
import { OnlineService } from '../api/online'
import { MessageBus } from '../core/bus/message-bus'
import { logger } from '../core/logging/tagged-logger'
import { getContainer, one } from '../core/services'
import { MemberRepository } from '../db/repositories'
import { StoredCredentials } from '../members/credential-storage'
import { DefaultLanguageService } from '../members/locale/language-services'
import { MemberLoginService } from '../members/login-service'
import { MemberSyncService } from '../members/member-sync'
import { ISyncService } from '../members/sync-requests'
import { routeHistory } from '../ui/kit/window-frame/route-history'
import { renderWindow } from '../ui/shell/render-window'
import { shell } from '../ui/shell/services'
import { LoginWindowRoot } from '../ui/shell/sign-in/login-window-root'
import { connect, member } from './services'

export const services = [
  member,
  shell,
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
  await Promise.all([connect(), getContainer().get(DefaultLanguageService).restored])
  // The login window is only hidden after a sign-in. It must notice when another member signs in later.
  getContainer().get(ICredentialService).followSignIns(getContainer().get(MessageBus))
}

export function show() {
  routeHistory.replace('/login')
  renderWindow(<LoginWindowRoot />)
}
