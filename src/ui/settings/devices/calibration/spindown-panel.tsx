import { keyframes } from '@emotion/react'
import { reaction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useEffect, useEffectEvent, useState } from 'react'
import { CalibrationController } from '../../../../devices/model/calibration/controller'
import type { CalibrationSession } from '../../../../devices/model/calibration/session'
import { SpindownCalibrationSession } from '../../../../devices/model/calibration/spindown-session'
import type { DeviceViewModel } from '../../../../devices/model/device-view-model'
import { unitConversions } from '../../../../domain/helpers/units'
import { translate } from '../../../../members/locale/catalog'
import { numberText } from '../../../../members/locale/number-text'
import { MemberService } from '../../../../members/member-service'
import { Button, fadeIn } from '../../../kit/buttons'
import { CircularProgressbar } from '../../../kit/feedback/circular-progressbar'

import { CheckmarkIcon, TrainerIcon } from '../../../kit/icons/icons'
import { kitElement } from '../../../kit/kit-element'
import type { PanelContent } from '../../../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../../../kit/side-panel/panel-heading'
import { useSidePanelService } from '../../../kit/side-panel/side-panel-context'
import { LoadingSpinner } from '../../../kit/spinner'
import { Heading, LineClamp, Paragraph } from '../../../kit/text'
import { useService } from '../../../shell/use-view-model'
import { useCloseWithDevice } from '../close-with-device'
import { useDialog, useFailureDialog } from './dialogs'
import { messages } from './messages'

interface SpindownCalibrationPanelProps {
  device: DeviceViewModel
  /** Content of the side panel that is shown after the calibration. If it's missing, the side panel closes. */
  back?: PanelContent
}

/**
 * Guides a rider through the calibration of a trainer: they pedal fast, then let the flywheel spin down. Opening the panel starts it;
 * closing the panel ends it. Shown in a large side panel.
 */
export const SpindownCalibrationPanel = observer(({ device, back }: SpindownCalibrationPanelProps) => {
  const { closeSidePanel, openSidePanel } = useSidePanelService()
  const controller = useService(CalibrationController)
  const [session] = useState(() => spindownSession(controller.controllerForDevice(device)))
  const dialog = useDialog()
  const leave = () => {
    dialog.close()
    if (back) void openSidePanel(back.component, back.props, back.config)
    else closeSidePanel()
  }
  const congratulate = useEffectEvent(() =>
    dialog.open({
      basicModalProps: {
        title: translate(messages.spindownSuccessful),
        primaryButton: { content: translate(messages.finish), onClick: leave },
      },
      onDismiss: leave,
    }),
  )
  useCloseWithDevice(device)
  useFailureDialog(device, dialog, { tryAgain: () => void session.requestCalibration(), giveUp: leave })
  useEffect(() => {
    const unfollow = reaction(
      () => session.spindown?.spindownCompleted,
      (isCompleted) => isCompleted && congratulate(),
    )
    void session.requestCalibration()
    return () => {
      unfollow()
      if (!session.spindown?.spindownCompleted) return void session.cancelCalibration()
      // Stores the result of the calibration although the rider hasn't pressed the button, for example because the trainer was switched
      // off.
      void session.saveSpindown()
      session.reset()
    }
  }, [session])
  return (
    <>
      <SidePanelHeading headline={translate(messages.spindownCalibration)} icon={TrainerIcon} />
      <Body>
        <Steps session={session} />
        <div>
          <Paragraph level="small">{translate(messages.calibratingDevice)}</Paragraph>
          <Heading level={5} tag="h3">
            <LineClamp lines={2}>{device.name}</LineClamp>
          </Heading>
        </div>
        <Button variant="secondary" level="large" onClick={leave}>
          {translate(messages.cancel)}
        </Button>
      </Body>
    </>
  )
})

function spindownSession(session: CalibrationSession): SpindownCalibrationSession {
  if (!(session instanceof SpindownCalibrationSession)) throw new Error('Could not get spindown calibration controller for device')
  if (!session.spindown) throw new Error('device must have a valid spindown calibration model.')
  return session
}

/** Shows what the rider has to do next in the calibration, and their speed. */
const Steps = observer(({ session }: { session: SpindownCalibrationSession }) => {
  const { device, spindown, holdSpeedTimer: timer } = session
  const { speed, spindownCalibrationReadySpeed: target } = device
  const isMetric = useService(MemberService).current?.isMetric ?? false
  const isReached = spindown?.targetSpeedReached ?? false
  // Shows a spinner until the trainer is ready for the calibration. After the rider has reached the target speed, the trainer may report
  // that it isn't ready any longer. That's normal and needs no spinner.
  if (!spindown?.calibrationReady && !isReached) {
    return (
      <Middle>
        <LoadingSpinner size={48} />
      </Middle>
    )
  }
  const unit = translate(isMetric ? messages.kilometresPerHour : messages.milesPerHour)
  const inUnit = (value: number | null) =>
    value === null ? '---' : numberText(value * (isMetric ? 1 : unitConversions.milesPerKilometre), 1)
  const [heading, text] = timer.isCountingDown
    ? [translate(messages.hold, { 0: inUnit(target), 1: unit }), translate(messages.secondsLeft, { seconds: timer.secondsLeft })]
    : isReached && (!device.isSpindownSpeedHeld || timer.finished)
      ? [translate(messages.stopPedaling), translate(messages.coast)]
      : [translate(messages.speedUp), translate(messages.speedUpUntil, { speed: inUnit(target), unit })]
  return (
    <Middle>
      <Task key={`${isReached}`} isNew={isReached}>
        <Heading level={3} role="status">
          {heading}
        </Heading>
        <Paragraph level="large">{text}</Paragraph>
      </Task>
      <Dial>
        <Dimmed isReached={isReached}>
          <CircularProgressbar
            strokeWidth={3}
            percentageOfCircleToShow={95}
            percentage={speed && target ? (speed / target) * 100 : 0}
            text={inUnit(speed)}
            textDetail={unit}
          />
        </Dimmed>
        {isReached && (
          <Reached>
            <CheckmarkIcon size={160} />
          </Reached>
        )}
      </Dial>
    </Middle>
  )
})

const Body = kitElement('div')({
  display: 'flex',
  flex: 1,
  flexDirection: 'column',
  alignItems: 'center',
  gap: 20,
  padding: 20,
  overflow: 'auto',
  textAlign: 'center',
})

/** Middle part of the calibration panel. Its height stays the same when the spinner disappears. */
const Middle = kitElement('div')({
  display: 'flex',
  flex: 1,
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 20,
  minHeight: 340,
})

const Task = kitElement('div')<{ isNew: boolean }>({ minHeight: 72 }, ({ isNew }) => isNew && { animation: `${fadeIn} 500ms` })

const Dial = kitElement('div')({ position: 'relative', width: 240, height: 240 })

const dim = keyframes({ '0%, 100%': { opacity: 1 }, '10%, 90%': { opacity: 0.1 } })

const Dimmed = kitElement('div')<{ isReached: boolean }>(({ isReached }) => isReached && { animation: `${dim} 2s` })

const appear = keyframes({
  from: { scale: '0.5', opacity: 1 },
  '15%, 85%': { scale: '1', opacity: 1 },
  to: { scale: '0.5', opacity: 0 },
})

const Reached = kitElement('div')({
  position: 'absolute',
  inset: 0,
  display: 'grid',
  placeItems: 'center',
  opacity: 0,
  animation: `${appear} 2s`,
})
