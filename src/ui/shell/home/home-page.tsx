import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { use, useEffect, useState } from 'react'
import { MessageBus } from '../../../core/bus/message-bus'
import { MessageType } from '../../../core/bus/message-type'
import { getContainer } from '../../../core/services'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import { Button } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { NavigationStore, noHostedPage } from '../../kit/side-panel/navigation-store'
import { SidePanel } from '../../kit/side-panel/side-panel'
import { SidePanelContext } from '../../kit/side-panel/side-panel-context'
import { Heading, Paragraph } from '../../kit/text'
import { Card } from '../../kit/window-frame/card'
import { AppRoute, RouteHistoryContext } from '../../kit/window-frame/routes'
import { WorkoutPlayerRoute } from '../../player/route'
import { DevicesPage } from '../../settings/devices/page'
import { OfflineBanner } from '../online/offline-banner'
import { messages } from './messages'

/** Where a member arrives after the sign-in, and the screens to which that leads. */
export const HomePage = observer(() => {
  const messageBus = getContainer().get(MessageBus)
  const route = use(RouteHistoryContext)
  const [sidePanel] = useState(() => new NavigationStore(route, noHostedPage, noHostedPage))
  const [path, setPath] = useState<string>()
  useEffect(() => {
    const end = messageBus.subscribe(MessageType.AppLoadFromLink, (link) => setPath(link.path))
    // The login window gives way.
    void messageBus.publish({ type: MessageType.FirstRender })
    return end
  }, [messageBus])
  return (
    <SidePanelContext value={sidePanel}>
      <OfflineBanner />
      <AppRoute path={['/', '/calendar', '/webview/calendar']} exact>
        <Home openedPath={path} />
      </AppRoute>
      <AppRoute path="/devices">
        <Screen>
          <DevicesPage />
        </Screen>
      </AppRoute>
      <AppRoute path="/workoutplayer/:id">{({ id = '' }) => <WorkoutPlayerRoute id={id} />}</AppRoute>
      <SidePanel />
    </SidePanelContext>
  )
})

const Home = observer(({ openedPath }: { openedPath?: string }) => {
  const { current, today } = getContainer().get(MemberService)
  const route = use(RouteHistoryContext)
  return (
    <Middle tag="main">
      <Card>
        <Column>
          <Heading level={3} tag="h1">
            {current?.firstName} {current?.lastName}
          </Heading>
          <Paragraph>{today?.toLocaleString(DateTime.DATE_HUGE)}</Paragraph>
          <Paragraph>{translate(messages.ftp, { ftp: current?.ftp })}</Paragraph>
          {openedPath !== undefined && <Paragraph>{translate(messages.openedByLink, { path: openedPath })}</Paragraph>}
          {/* With this origin, the page has a button that leads back here. */}
          <Button level="large" stretch="fullWidth" onClick={() => route.push('/devices', { origin: 'getting-started', backRoute: '/' })}>
            {translate(messages.devices)}
          </Button>
          {/* An hour of riding, until members choose their workouts here. */}
          <Button level="large" stretch="fullWidth" onClick={() => route.push('/workoutplayer/2103')}>
            {translate(messages.ride)}
          </Button>
          <Button
            variant="secondary"
            level="large"
            stretch="fullWidth"
            onClick={() => getContainer().get(MessageBus).publish({ type: MessageType.RequestLogout })}
          >
            {translate(messages.logOut)}
          </Button>
        </Column>
      </Card>
    </Middle>
  )
})

const Screen = kitElement('main')({ flex: 1, display: 'flex', flexDirection: 'column', minHeight: 0 })
const Middle = kitElement('div')({ flex: 1, display: 'grid', placeItems: 'center' })
const Column = kitElement('div')({ width: 320, padding: 32, display: 'grid', gap: 16 })
