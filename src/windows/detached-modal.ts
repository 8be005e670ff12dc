import './window.css'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { getContainer } from '../core/services'
import { reportVisibleBoxes } from '../core/visible-boxes'

interface Dialog {
  title?: string
  text?: string
  primaryActionText?: string
  secondaryActionText?: string
}

export function show() {
  const messageBus = getContainer().get(MessageBus)
  const root = document.getElementById('root')!
  reportVisibleBoxes(root)
  messageBus.subscribe(MessageType.HideDetachedModal, () => root.replaceChildren())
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
    root.replaceChildren(dialog)
  })
}
