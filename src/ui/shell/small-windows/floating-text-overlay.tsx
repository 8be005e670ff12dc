/*
 * Keeps the last `FloatingText` message from the bus in its state and draws that message's text in
 * the middle of the window. Nothing is drawn before the first message or when a message has no
 * text.
 */
import { useEffect, useState } from 'react'
import { MessageBus } from '../../../core/bus/message-bus'
import { type Message, MessageType } from '../../../core/bus/message-type'
import { reportVisibleBox } from '../../../core/visible-box'
import { kitElement } from '../../kit/kit-element'
import { Paragraph } from '../../kit/text'
import { useService } from '../use-view-model'

/** Shows the latest text of the workout player over other programs. Its window is transparent around the text. */
export function FloatingTextOverlay() {
  const messageBus = useService(MessageBus)
  const [{ text, language }, show] = useState<Partial<Message<typeof MessageType.FloatingText>>>({})
  // `subscribe` returns the function that ends the subscription, which React calls on unmounting.
  useEffect(() => messageBus.subscribe(MessageType.FloatingText, show), [messageBus])
  // The inline `ref` is a new function in each render, so React runs it again and the box is
  // measured for the new text.
  return (
    <Middle>
      {text && (
        <Line ref={(element) => (element ? reportVisibleBox(element) : undefined)} weight="semibold" color="white" lang={language}>
          {text.text}
        </Line>
      )}
    </Middle>
  )
}

const Middle = kitElement('main')({ display: 'grid', placeItems: 'center', height: '100vh' })
const Line = kitElement(Paragraph)({
  padding: 20,
  textAlign: 'center',
  fontSize: '6vh',
  lineHeight: 1,
  textShadow: '0 1px 2px #000, 0 2px 2px rgba(0,0,0,.4), 0 4px 24px rgba(0,0,0,.4)',
})
