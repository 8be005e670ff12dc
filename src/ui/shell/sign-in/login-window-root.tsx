import { useEffect, useState } from 'react'
import { DesktopLinkProvider } from '../../../api/links'
import { OnlineService } from '../../../api/online'
import { MessageBus } from '../../../core/bus/message-bus'
import { getContainer } from '../../../core/services'
import { SystemInfoProvider } from '../../../core/system-info'
import { DefaultLanguageService } from '../../../members/locale/language-services'
import { MemberLoginService } from '../../../members/login-service'
import { AppRoute } from '../../kit/window-frame/routes'
import { SignInPage } from './sign-in-page'
import { SignInViewModel } from './sign-in-view-model'

/** Content of the sign-in window. When it opens, it tries to sign in with the stored credentials. */
export function LoginWindowRoot() {
  const services = getContainer()
  const login = services.get(MemberLoginService)
  const [viewModel] = useState(
    () => new SignInViewModel(login, services.get(OnlineService), services.get(DefaultLanguageService), services.get(MessageBus)),
  )
  useEffect(() => void login.autoLogIn(), [login])
  return (
    <AppRoute path="/login">
      <SignInPage viewModel={viewModel} links={services.get(DesktopLinkProvider)} systemInfo={services.get(SystemInfoProvider)} />
    </AppRoute>
  )
}
