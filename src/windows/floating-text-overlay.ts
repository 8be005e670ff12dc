import './window.css'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { getContainer } from '../core/services'
import { reportVisibleBoxes } from '../core/visible-boxes'

export function show() {
  const root = document.getElementById('root')!
  reportVisibleBoxes(root)
  getContainer()
    .get(MessageBus)
    .subscribe(MessageType.FloatingText, ({ text }) => {
      const paragraph = document.createElement('p')
      paragraph.className = 'floating'
      paragraph.textContent = text?.text ?? ''
      root.replaceChildren(...(text ? [paragraph] : []))
    })
}
