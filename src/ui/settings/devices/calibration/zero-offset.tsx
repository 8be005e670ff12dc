import styled from '@emotion/styled'
import { observer } from 'mobx-react-lite'
import { CalibrationController } from '../../../../devices/model/calibration/controller'
import type { DeviceViewModel } from '../../../../devices/model/device-view-model'
import { translate } from '../../../../members/locale/catalog'
import { Button } from '../../../kit/buttons'
import { SrOnly } from '../../../kit/focus'
import { kitElement } from '../../../kit/kit-element'
import { Paragraph } from '../../../kit/text'
import { useService } from '../../../shell/use-view-model'
import { DeviceSettingsSection } from '../section'
import { useDialog, useFailureDialog } from './dialogs'
import { messages } from './messages'

/** Calibrates a connected power meter to zero and shows the offset that it has measured. */
export const CalibrationStatus = observer(({ device }: { device: DeviceViewModel }) => {
  const session = useService(CalibrationController).controllerForDevice(device)
  const calibrate = () => void session.requestCalibration()
  useFailureDialog(device, useDialog(), { tryAgain: calibrate, giveUp: () => session.reset() })
  const { isCalibrating, isCalibrationStale, shouldShowOffset, lastCalibrationOffset } = device
  const state = isCalibrating ? messages.calibrating : isCalibrationStale ? undefined : messages.calibrated
  return (
    <DeviceSettingsSection
      heading={translate(messages.manualZero)}
      info={{
        placement: 'top-end',
        text: translate(shouldShowOffset ? messages.recommended : messages.recommendedWithoutOffset),
      }}
    >
      {/* Tells screen readers how the calibration goes. Other members see that on the button. */}
      <SrOnly role="status">{state && translate(state)}</SrOnly>
      <Row>
        <CalibrateButton variant={state ? 'secondary' : 'primary'} disabled={isCalibrating} onClick={calibrate}>
          {translate(state ?? messages.calibrateNow)}
        </CalibrateButton>
        {shouldShowOffset && (
          <Offset isShown={state === messages.calibrated}>
            <Paragraph tag="div" weight="semibold" data-testid="calibrationOffset">
              {lastCalibrationOffset}
            </Paragraph>
            <Paragraph tag="div" level="micro">
              {translate(messages.offset)}
            </Paragraph>
          </Offset>
        )}
        <Advice level="small">{translate(messages.zeroAdvice)}</Advice>
      </Row>
    </DeviceSettingsSection>
  )
})

export const Row = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 16 })

/** The "Calibrate" button. It's as wide as its longest text, so that nothing beside it moves. */
export const CalibrateButton = styled(Button)({ flexShrink: 0, width: 152, minHeight: 44 })

/** The offset that the calibration has measured. It keeps its space while it's hidden. */
const Offset = kitElement('div')<{ isShown: boolean }>(({ isShown }) => ({
  flexShrink: 0,
  minWidth: 48,
  visibility: isShown ? 'visible' : 'hidden',
}))

export const Advice = styled(Paragraph)({ flex: 1, textAlign: 'end' })
