import { useLayoutEffect, useState } from 'react'
import { DesktopLinkProvider } from '../../../api/links'
import { OnlineService } from '../../../api/online'
import { MessageBus } from '../../../core/bus/message-bus'
import { getContainer } from '../../../core/services'
import { SystemInfoProvider } from '../../../core/system-info'
import { DefaultLanguageService } from '../../../members/locale/language-services'
import { MemberLoginService } from '../../../members/login-service'
import { AppRoute } from '../../kit/window-frame/routes'
import { emptySignInPage, SignInPage } from './sign-in-page'
import { SignInViewModel } from './sign-in-view-model'

/** Content of the sign-in window. When it opens, it tries to sign in with the stored credentials. */
export function LoginWindowRoot() {
  // React first renders the same elements as the build did, and so takes over those that the page already has.
  const [page, setPage] = useState(emptySignInPage)
  useLayoutEffect(() => {
    const services = getContainer()
    const login = services.get(MemberLoginService)
    const viewModel = new SignInViewModel(
      login,
      services.get(OnlineService),
      services.get(DefaultLanguageService),
      services.get(MessageBus),
    )
    viewModel.updateModel('username', typedInto('user-name')).updateModel('password', typedInto('enter-password'))
    setPage({ viewModel, links: services.get(DesktopLinkProvider), systemInfo: services.get(SystemInfoProvider) })
    const isSent = document.getElementById('root')?.dataset.isSent
    void login.autoLogIn().then(() => isSent && !login.isLoggedIn && viewModel.logIn())
  }, [])
  return (
    <AppRoute path="/login">
      <SignInPage {...page} />
    </AppRoute>
  )
}

/** Text that the member typed into this field before the page's program had loaded. */
const typedInto = (field: string) => document.querySelector<HTMLInputElement>(`#${field}`)?.value ?? ''
