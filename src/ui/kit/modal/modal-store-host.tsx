import { observer } from 'mobx-react-lite'
import { Modal } from './modal'
import { BasicModalContent } from './modal-content'
import { type ModalStore, modalStore } from './modal-store'

/** Renders the dialog that is open in the window. Each window has one such component, after all other content. */
export const ModalStoreHost = observer(function ModalStoreHost({ store = modalStore }: { store?: ModalStore }) {
  const { config, isShown } = store
  if (!config) return null
  const { component: Body, componentProps, basicModalProps, onDismiss, ...modal } = config
  const hide = () => {
    // A dialog that was replaced by another one may still ask to be closed. That must not close the other one.
    if (store.config === config) (onDismiss ?? store.closeModal)()
  }
  return (
    <Modal {...modal} isShown={isShown} hide={hide}>
      {Body ? <Body {...componentProps} /> : <BasicModalContent {...basicModalProps} />}
    </Modal>
  )
})
