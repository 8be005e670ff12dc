import { observer } from 'mobx-react-lite'
import { Modal } from './modal'
import { BasicModalContent } from './modal-content'
import { type ModalStore, modalStore } from './modal-store'

/** Renders the window's dialog. Each window has one host, after all other content. */
export const ModalStoreHost = observer(function ModalStoreHost({ store = modalStore }: { store?: ModalStore }) {
  const { config, isShown } = store
  if (!config) return null
  const { component: Body, componentProps, basicModalProps, onDismiss, ...modal } = config
  const hide = () => {
    // Another dialog may have replaced this one meanwhile.
    if (store.config === config) (onDismiss ?? store.closeModal)()
  }
  return (
    <Modal {...modal} isShown={isShown} hide={hide}>
      {Body ? <Body {...componentProps} /> : <BasicModalContent {...basicModalProps} />}
    </Modal>
  )
})
