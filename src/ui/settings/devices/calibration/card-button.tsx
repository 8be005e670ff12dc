import { observer } from 'mobx-react-lite'
import type { MouseEvent } from 'react'
import { CalibrationController } from '../../../../devices/model/calibration/controller'
import type { DeviceViewModel } from '../../../../devices/model/device-view-model'
import { translate } from '../../../../members/locale/catalog'
import { useSidePanelService } from '../../../kit/side-panel/side-panel-context'
import { Paragraph } from '../../../kit/text'
import { currentTheme } from '../../../kit/theme/theme'
import { pickForMode } from '../../../kit/tokens'
import { useService } from '../../../shell/use-view-model'
import { useDialog, useFailureDialog } from './dialogs'
import { messages } from './messages'
import { SpindownCalibrationPanel } from './spindown-panel'
import { CalibrateButton } from './zero-offset'

/** Button that calibrates a device, or a note why that isn't needed or possible. It's shown on the device's card. */
export const CalibrationPanel = observer(({ device }: { device: DeviceViewModel }) => {
  if (device.supportsAutoCalibration) return <Note text={messages.calibratesItself} />
  const canCalibrate = device.supportsZeroCalibration || device.supportsSpindownCalibration
  return canCalibrate ? <Calibrate device={device} /> : <Note text={messages.notSupportedShort} />
})

const Note = observer(({ text }: { text: string }) => (
  <Paragraph level="small" color={pickForMode({ light: 'grey6', dark: 'grey10' } as const, currentTheme().mode)}>
    {translate(text)}
  </Paragraph>
))

const Calibrate = observer(({ device }: { device: DeviceViewModel }) => {
  const session = useService(CalibrationController).controllerForDevice(device)
  const { openSidePanel } = useSidePanelService()
  const dialog = useDialog()
  const calibrate = () => {
    dialog.close()
    void session.requestCalibration()
  }
  const prepare = () =>
    dialog.open({
      basicModalProps: {
        title: translate(messages.calibratingPowerMeter),
        text: translate(messages.calibratingPowerMeterText),
        primaryButton: { content: translate(messages.calibrate), onClick: calibrate },
        secondaryButton: { content: translate(messages.cancel), onClick: dialog.close },
      },
    })
  useFailureDialog(device, dialog, { tryAgain: calibrate, giveUp: () => session.reset() })
  const { isCalibrating, isCalibrated } = device
  const click = (event: MouseEvent) => {
    event.stopPropagation()
    if (device.supportsZeroCalibration) prepare()
    else void openSidePanel(SpindownCalibrationPanel, { device }, { size: 'large' })
  }
  return (
    <CalibrateButton variant={isCalibrating || isCalibrated ? 'secondary' : 'primary'} disabled={isCalibrating} onClick={click}>
      {translate(isCalibrating ? messages.calibrating : isCalibrated ? messages.calibrated : messages.calibrateNow)}
    </CalibrateButton>
  )
})
