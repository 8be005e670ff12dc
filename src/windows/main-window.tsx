import { observer } from 'mobx-react-lite'
import { use, useEffect } from 'react'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { TaggedLoggerFactory } from '../core/logging/tagged-logger'
import { callMain } from '../core/window-calls'
import { MemberService } from '../members/member-service'
import { MemberSettingService } from '../members/member-settings'
import { MemberSettingKey } from '../members/setting-keys'
import { machine } from '../platform/machine'
import { PageRequests } from '../ui/calendar/page-requests'
import { kitElement } from '../ui/kit/kit-element'
import { NavigationStore } from '../ui/kit/side-panel/navigation-store'
import { SidePanel } from '../ui/kit/side-panel/side-panel'
import { SidePanelContext } from '../ui/kit/side-panel/side-panel-context'
import { LoadingOverlay } from '../ui/kit/window-frame/loading-overlay'
import { AppRoute, RouteHistoryContext } from '../ui/kit/window-frame/routes'
import { WorkoutPlayerRoute } from '../ui/player/route'
import { AiFtpFlowOverlay } from '../ui/postride/ai-ftp/overlay'
import { AiFtpWorkflowProvider } from '../ui/postride/ai-ftp/provider'
import { AdminPage } from '../ui/settings/admin/page'
import { DevicesPage } from '../ui/settings/devices/page'
import { SettingsNavigation } from '../ui/settings/navigation'
import { SettingsOverlay } from '../ui/settings/overlay'
import { isPlayerPath, pageNamed, playerPath, redirectFrom, welcomePath } from '../ui/shell/addresses'
import { AiWorkoutCheckAnnouncement } from '../ui/shell/ai-announcement'
import { HostedPage } from '../ui/shell/hosted-page/hosted-page'
import { WebViewPage } from '../ui/shell/hosted-page/web-view-page'
import { JoinGroupWorkoutScreen } from '../ui/shell/join-group'
import { LoadingStore } from '../ui/shell/loading-store'
import { InMemberZone } from '../ui/shell/member-zone'
import { Navigation } from '../ui/shell/navigation/navigation'
import { OfflineAccountPage } from '../ui/shell/offline/account-page'
import { OfflineNextWorkoutPage } from '../ui/shell/offline/next-workout-page'
import { OfflineBanner } from '../ui/shell/online/offline-banner'
import { GuideHost } from '../ui/shell/tour/guide-host'
import { useService } from '../ui/shell/use-view-model'
import { WelcomeScreen } from '../ui/shell/welcome'

/** All that a member sees in the main window after signing in. */
export const MainWindow = observer(() => {
  const sidePanel = useService(NavigationStore)
  const messageBus = useService(MessageBus)
  // Screens appear without waiting for the hosted page. That one shows by itself that it's loading.
  const { loading } = useService(LoadingStore)
  const { isOpen: isSettingsOpen } = useService(SettingsNavigation)
  useMessagesOfPage()
  const pageRequests = useService(PageRequests)
  useEffect(() => pageRequests.listen(), [pageRequests])
  useDeveloperTools()
  // Tells the main process that this window has drawn its first screen, and so can replace the login window.
  useEffect(() => void messageBus.publish({ type: MessageType.FirstRender }), [messageBus])
  return (
    <InMemberZone>
      <SidePanelContext value={sidePanel}>
        <AiFtpWorkflowProvider>
          {loading && <LoadingOverlay />}
          <Row>
            {!loading && <NavigationOfScreens />}
            <Content>
              {!loading && <Screens />}
              {/* Must always be rendered here: if it moved within the page, the browser would load the hosted page again. */}
              <HostedPage />
            </Content>
          </Row>
          {!loading && <AiFtpFlowOverlay />}
          {!loading && <GuideHost isSettingsOpen={isSettingsOpen} />}
          <SidePanel />
          {!loading && <AiWorkoutCheckAnnouncement />}
          <SettingsOverlay />
        </AiFtpWorkflowProvider>
      </SidePanelContext>
    </InMemberZone>
  )
})

const NavigationOfScreens = observer(() => {
  const { pathname } = use(RouteHistoryContext).location
  return fillsWindow(pathname) ? null : <Navigation />
})

const fillsWindow = (pathname: string) => pathname === welcomePath || isPlayerPath(pathname)

const Screens = observer(() => {
  const { location } = use(RouteHistoryContext)
  useWayOut()
  if (location.pathname === welcomePath) return <WelcomeOfMember />
  if (isPlayerPath(location.pathname)) return <AppRoute path={playerPath}>{({ id = '' }) => <WorkoutPlayerRoute id={id} />}</AppRoute>
  return (
    <>
      <OfflineBanner />
      <AppRoute path="/webview/:page">{({ page }) => pageNamed(page) && <WebViewPage page={pageNamed(page)!} />}</AppRoute>
      <AppRoute path="/offline-view/:page">{({ page }) => pageNamed(page) && <OfflineNextWorkoutPage page={pageNamed(page)!} />}</AppRoute>
      <AppRoute path="/account-offline">
        <OfflineAccountPage />
      </AppRoute>
      <AppRoute path="/join-group-workout/:roomId">{({ roomId = '' }) => <JoinGroupWorkoutScreen roomId={roomId} />}</AppRoute>
      <AppRoute path="/devices">
        <DevicesPage />
      </AppRoute>
      <AppRoute path="/admin">
        <AdminPage />
      </AppRoute>
    </>
  )
})

/** Screen that introduces a new member to the application. It starts anew for each member. */
const WelcomeOfMember = observer(() => {
  const { current } = useService(MemberService)
  return current && <WelcomeScreen key={current.id} />
})

function useWayOut() {
  const route = use(RouteHistoryContext)
  const loggers = useService(TaggedLoggerFactory)
  const { pathname, search } = route.location
  useEffect(() => {
    const redirect = redirectFrom(pathname, search)
    if (!redirect) return
    if (redirect.isLost)
      loggers.makeTaggedLogger('MainWindow').logWithIndexing(`There is no screen "${pathname}". The career page opens instead`)
    route.replace(redirect.to)
  }, [pathname, search, route, loggers])
}

/** Stores whether the application still has to be explained to the member. The hosted page finds that out first and sends a message. */
function useMessagesOfPage() {
  const messageBus = useService(MessageBus)
  const settings = useService(MemberSettingService)
  useEffect(
    () =>
      messageBus.subscribe(MessageType.WebViewMessage, ({ data }) => {
        if (data.msg !== 'onboarding-notification-changed') return
        settings.addOrUpdate(MemberSettingKey.ShowOnboardingNotification, data.show, { sync: false }).catch(() => {})
      }),
    [messageBus, settings],
  )
}

/** Lets administrators open the developer tools with Ctrl+D. */
function useDeveloperTools() {
  const members = useService(MemberService)
  useEffect(() => {
    const listening = new AbortController()
    const open = ({ ctrlKey, key }: KeyboardEvent) => {
      if (ctrlKey && key.toLowerCase() === 'd' && members.roles.isAdmin) void callMain(machine, 'open-dev-tools', {})
    }
    addEventListener('keydown', open, listening)
    return () => listening.abort()
  }, [members])
}

const Row = kitElement('div')({ flex: 1, display: 'flex', minHeight: 0 })
const Content = kitElement('main')({ flex: 1, display: 'flex', flexDirection: 'column', minWidth: 0, minHeight: 0 })
