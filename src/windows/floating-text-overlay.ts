import './window.css'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { getContainer } from '../core/services'
import { reportVisibleBox } from '../core/visible-box'

export function show() {
  const paragraph = document.createElement('p')
  paragraph.className = 'floating'
  paragraph.hidden = true
  document.getElementById('root')!.append(paragraph)
  reportVisibleBox(paragraph)
  getContainer()
    .get(MessageBus)
    .subscribe(MessageType.FloatingText, ({ text }) => {
      paragraph.textContent = text?.text ?? ''
      paragraph.hidden = !text
    })
}
