import { observer } from 'mobx-react-lite'
import { Modal } from './modal'
import { BasicModalContent } from './modal-content'
import { type ModalStore, modalStore } from './modal-store'

/** Draws the window's dialog. Stands once in a window, after everything else. */
export const ModalStoreHost = observer(function ModalStoreHost({ store = modalStore }: { store?: ModalStore }) {
  const { config, isShown } = store
  if (!config) return null
  const { component: Body, componentProps, basicModalProps, onDismiss, ...modal } = config
  const hide = () => {
    // The dialog may have been replaced meanwhile.
    if (store.config === config) (onDismiss ?? store.closeModal)()
  }
  return (
    <Modal {...modal} isShown={isShown} hide={hide}>
      {Body ? <Body {...componentProps} /> : <BasicModalContent {...basicModalProps} />}
    </Modal>
  )
})
