import { observer } from 'mobx-react-lite'
import type { DeviceViewModel } from '../../../../devices/model/device-view-model'
import { translate } from '../../../../members/locale/catalog'
import type { PanelContent } from '../../../kit/side-panel/navigation-store'
import { useSidePanelService } from '../../../kit/side-panel/side-panel-context'
import { LoadingSpinner } from '../../../kit/spinner'
import { Paragraph } from '../../../kit/text'
import { DeviceSettingsSection } from '../section'
import { messages } from './messages'
import { SpindownCalibrationPanel } from './spindown-panel'
import { Advice, CalibrateButton, CalibrationStatus, Row } from './zero-offset'

interface CalibrationSectionProps {
  device: DeviceViewModel
  /** Content of the side panel that is shown again after the calibration. */
  back: PanelContent
}

/** The part about calibration in the settings of a device. */
export const CalibrationSection = observer(({ device, back }: CalibrationSectionProps) => {
  const { isCalibrationSupported, isConnected, isTrainer } = device
  if (!isCalibrationSupported) return isTrainer && <WithoutCalibration isKnown={isConnected} />
  if (!isConnected) return null
  if (device.supportsZeroCalibration) return <CalibrationStatus device={device} />
  return device.supportsSpindownCalibration && <Spindown device={device} back={back} />
})

/** Says that the trainer can't be calibrated. It's known only once the trainer is connected; before that, a spinner is shown. */
const WithoutCalibration = observer(({ isKnown }: { isKnown: boolean }) => (
  <DeviceSettingsSection heading={translate(messages.calibration)}>
    <Row>
      {!isKnown && <LoadingSpinner size={16} isDecorative />}
      <Paragraph level="small">{translate(isKnown ? messages.notSupported : messages.determining)}</Paragraph>
    </Row>
  </DeviceSettingsSection>
))

const Spindown = observer(({ device, back }: CalibrationSectionProps) => {
  const { openSidePanel } = useSidePanelService()
  const { supportsAutoCalibration: isAutomatic, isCalibrationStale } = device
  const title = translate(isAutomatic ? messages.automaticCalibration : messages.spindownCalibration)
  const text = translate(isAutomatic ? messages.automaticCalibrationText : messages.spindownCalibrationText)
  return (
    <DeviceSettingsSection heading={translate(messages.calibration)} info={{ ariaLabel: title, title, text }}>
      {isAutomatic ? (
        <Paragraph level="small">{translate(messages.calibratesItself)}</Paragraph>
      ) : (
        <Row>
          <CalibrateButton
            variant={isCalibrationStale ? 'primary' : 'secondary'}
            onClick={() => void openSidePanel(SpindownCalibrationPanel, { device, back }, { size: 'large' })}
          >
            {translate(isCalibrationStale ? messages.calibrateNow : messages.calibrated)}
          </CalibrateButton>
          <Advice level="small">{translate(messages.recommended)}</Advice>
        </Row>
      )}
    </DeviceSettingsSection>
  )
})
