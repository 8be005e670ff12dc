import './window.css'
import { MessageBus } from '../core/bus/message-bus'
import { MessageType } from '../core/bus/message-type'
import { config } from '../core/config'
import { getContainer } from '../core/services'
import { machine } from '../platform/machine'

export function show() {
  const messageBus = getContainer().get(MessageBus)
  document.getElementById('root')!.innerHTML = `
    <form>
      <h1>${config.productName}</h1>
      <label for="member">Member number</label>
      <input id="member" inputmode="numeric" pattern="[1-9][0-9]{0,8}" required autofocus>
      <button>Log In</button>
      <small>Version ${config.version}</small>
    </form>`
  const [input, button] = [document.querySelector('input')!, document.querySelector('button')!]

  document.querySelector('form')!.onsubmit = (event) => {
    event.preventDefault()
    button.disabled = true
    machine.store.set('memberId', input.value)
    void messageBus.publish({ type: MessageType.DidLogin, id: Number(input.value) })
  }
  messageBus.subscribe(MessageType.RequestLogout, () => {
    machine.store.set('memberId')
    button.disabled = false
  })
}
