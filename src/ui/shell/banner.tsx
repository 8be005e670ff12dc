import { actionBound, computed, makeObservable, observable, observableRef } from 'mobx'
import { observer } from 'mobx-react-lite'
import { use, useEffect } from 'react'
import { translate } from '../../members/locale/catalog'
import { Button } from '../kit/buttons'
import { InlineNotification, type InlineNotificationProps } from '../kit/feedback/inline-notification'
import { AlertOutlineIcon, CheckmarkIcon, CloseIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { FadeOut } from '../kit/motion/fades'
import { noticePlace } from '../kit/side-panel/notice-place'
import { LoadingSpinner } from '../kit/spinner'
import { RouteHistoryContext } from '../kit/window-frame/routes'
import { messages } from './messages'

export interface BannerProps extends Omit<InlineNotificationProps, 'type' | 'text' | 'onClose' | 'children'> {
  /** "success" when missing. */
  type?: 'success' | 'update' | 'error'
  /** May still be to be translated. */
  text?: string
  primaryActionText?: string
  primaryAction?: () => void
  /** With it there's a close button. */
  onClose?: () => void
}

/** The window's notice. There's one at a time: another takes its place. */
export class BannerNotificationService {
  /** Empty while there's none. */
  id = ''
  props: BannerProps = {}

  constructor() {
    makeObservable(this, { id: observable, props: observableRef, isVisible: computed, show: actionBound, hide: actionBound })
  }

  get isVisible() {
    return this.id !== ''
  }

  show(id: string, props: BannerProps = {}) {
    this.id = id
    this.props = props
  }

  hide() {
    this.id = ''
    this.props = {}
  }
}

export const bannerNotificationService = new BannerNotificationService()

/** In milliseconds, counted anew for each notice. */
const displayTime = 5000

/** Draws the window's notice, until its time is over or another screen opens. Stands once in a window, above its content. */
export const NotificationBanner = observer(({ service = bannerNotificationService }: { service?: BannerNotificationService }) => {
  const { listen } = use(RouteHistoryContext)
  useEffect(() => {
    const end = listen(service.hide)
    return () => {
      end()
      service.hide()
    }
  }, [service, listen])
  if (!service.isVisible) return null
  return (
    <FadeOut enter exit removeAfter={displayTime} onExit={service.hide}>
      <Banner {...service.props} />
    </FadeOut>
  )
})

const Banner = observer(({ type = 'success', text, primaryActionText, primaryAction, onClose, ...others }: BannerProps) => (
  <Bar type="banner" position="top" automationId={`${type}Notification`} {...others}>
    <Row>
      {signs[type]}
      <span>{text && translate(text)}</span>
      <Controls>
        {primaryAction && (
          <PlainButton onClick={primaryAction} data-testid="bannerPrimaryActionButton">
            {primaryActionText && translate(primaryActionText)}
          </PlainButton>
        )}
        {primaryAction && onClose && <Divider />}
        {onClose && (
          <PlainButton isSquare onClick={onClose} aria-label={translate(messages.close)}>
            <CloseIcon />
          </PlainButton>
        )}
      </Controls>
    </Row>
  </Bar>
))

const signs = {
  success: <CheckmarkIcon size={16} color="green" />,
  update: <LoadingSpinner size={16} isDecorative />,
  error: <AlertOutlineIcon size={14} color="red" />,
}

/** The window is a strip with the ride, which has no room to give away. */
export const inStrip = '@media (max-height: 240px)'

const Bar = kitElement(InlineNotification)(noticePlace, {
  '& > div > div': { flex: 1 },
  [inStrip]: { position: 'fixed', insetInline: 0, top: 0, zIndex: 1 },
})
const Row = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 8, textAlign: 'start' })
const Controls = kitElement('div')({ display: 'flex', flexShrink: 0, alignItems: 'center', gap: 8, marginInlineStart: 'auto' })
const Divider = kitElement('span')({ width: 1, height: 16, background: 'currentColor', opacity: 0.3 })
const PlainButton = kitElement((props: Parameters<typeof Button>[0]) => <Button variant="secondary" level="small" {...props} />)({
  border: 'none',
})
