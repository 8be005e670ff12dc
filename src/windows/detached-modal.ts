import './window.css'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { getContainer } from '../core/services'
import { reportVisibleBox } from '../core/visible-box'

interface Dialog {
  title?: string
  text?: string
  primaryActionText?: string
  secondaryActionText?: string
}

export function show() {
  const messageBus = getContainer().get(MessageBus)
  const place = document.createElement('div')
  document.getElementById('root')!.append(place)
  reportVisibleBox(place)
  messageBus.subscribe(MessageType.HideDetachedModal, () => place.replaceChildren())
  messageBus.subscribe(MessageType.ShowDetachedModal, ({ config }) => {
    const { title, text, primaryActionText, secondaryActionText } = config as Dialog
    const dialog = document.createElement('main')
    const add = (name: 'h1' | 'p' | 'button', text: string | undefined, click?: () => unknown) => {
      if (!text) return
      const element = document.createElement(name)
      element.textContent = text
      if (click) element.onclick = click
      dialog.append(element)
    }
    add('h1', title)
    add('p', text)
    // What they do is known in the main window.
    add('button', primaryActionText, () => messageBus.publish({ type: MessageType.InvokeDetachedModalPrimaryAction }))
    add('button', secondaryActionText, () => messageBus.publish({ type: MessageType.InvokeDetachedModalSecondaryAction }))
    place.replaceChildren(dialog)
  })
}
