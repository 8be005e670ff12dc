import { reaction } from 'mobx'
import { useEffect, useEffectEvent, useState } from 'react'
import type { DeviceViewModel } from '../../../../devices/model/device-view-model'
import { translate } from '../../../../members/locale/catalog'
import { type ModalConfig, modalStore } from '../../../kit/modal/modal-store'
import { messages } from './messages'

interface Dialog {
  open(config: ModalConfig): void
  /** Closes the dialog that this component has opened, but no other. */
  close(): void
}

/** Lets a React component open a dialog, which closes by itself when the component is unmounted. */
export function useDialog(): Dialog {
  const [dialog] = useState<Dialog>(() => {
    let close = () => {}
    return {
      open: (config) => void (close = modalStore.openModal(config)),
      close: () => close(),
    }
  })
  useEffect(() => dialog.close, [dialog])
  return dialog
}

interface Answers {
  tryAgain: () => void
  giveUp: () => void
}

/**
 * Opens a dialog after a failed calibration, which asks whether to try again. It waits until the device is connected, as another attempt
 * would fail.
 */
export function useFailureDialog(device: DeviceViewModel, dialog: Dialog, answers: Answers) {
  const ask = useEffectEvent(() => {
    const answer = (act: () => void) => () => {
      dialog.close()
      act()
    }
    const giveUp = answer(answers.giveUp)
    dialog.open({
      basicModalProps: {
        title: translate(messages.failed),
        text: `${device.calibration?.calibrationFailedMessage} ${translate(messages.tryAgainQuestion)}`,
        primaryButton: { content: translate(messages.tryAgain), onClick: answer(answers.tryAgain) },
        secondaryButton: { content: translate(messages.cancel), onClick: giveUp },
      },
      onDismiss: giveUp,
    })
  })
  useEffect(
    () =>
      reaction(
        () => device.isConnected && device.calibration?.enabled && device.calibration.calibrationFailed,
        (hasFailed) => (hasFailed ? ask() : dialog.close()),
      ),
    [device, dialog],
  )
}
