import { expect, test, vi } from 'vitest'
import { MessageBus } from '../../../core/bus/message-bus'
import { MessageType } from '../../../core/bus/message-type'
import { fill, getContainer, ready } from '../../../core/services'
import { translate } from '../../../members/locale/catalog'
import { renderScene } from '../../kit/gallery/render-scene'
import { PageWindowFrame, TitleBarContext } from '../../kit/window-frame/window-frame'
import { AnalyticsService } from '../analytics'
import { bannerNotificationService } from '../banner'
import { LogOutLink } from './navigation'

test('"Log Out" tells a rider whose ride isn\'t stored yet to wait, and otherwise signs the member out', async () => {
  const bus = new MessageBus()
  const signOut = vi.fn()
  bus.subscribe(MessageType.RequestLogout, signOut)
  fill(getContainer(), [ready(bus, MessageBus), ready({ click() {} } as unknown as AnalyticsService, AnalyticsService)])
  const frame = new PageWindowFrame(() => {})
  const { getByText } = await renderScene(() => (
    <TitleBarContext value={frame}>
      <LogOutLink />
    </TitleBarContext>
  ))
  frame.setCloseBlocked(true)
  await getByText('Log Out').click()
  expect(translate(bannerNotificationService.props.text!)).toMatch('GlimmerFenn is still processing your last ride.')
  expect(signOut).not.toHaveBeenCalled()
  frame.setCloseBlocked(false)
  await getByText('Log Out').click()
  expect(signOut).toHaveBeenCalledOnce()
})
