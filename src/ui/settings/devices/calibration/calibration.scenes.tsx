import { DateTime } from 'luxon'
import type { SpindownCalibrationState } from '../../../../devices/model/calibration-state'
import { DeviceConnectionStatus as Status } from '../../../../devices/states'
import { Column, Row } from '../../../kit/gallery/layout'
import { ModalStoreHost } from '../../../kit/modal/modal-store-host'
import { DeviceCard } from '../card'
import { calibrations, WithDevices } from '../test-devices'
import { CalibrationSection } from './section'
import { SpindownCalibrationPanel } from './spindown-panel'
import { type Change, powerMeter, trainer } from './test-calibratable'

const calibrated: Change = (device) => device.updateLastCalibration(-1024, DateTime.now())
const calibrating: Change = (_, state) => state.isCalibratingChanged(true)
const unable = { IsCalibrationSupported: false, SpindownCalibrationSupported: false }

const inEachState = () => [
  powerMeter('Power meter'),
  powerMeter('Power meter, busy', calibrating),
  powerMeter('Power meter, done', calibrated),
  powerMeter('Pioneer, done', calibrated),
  trainer('Trainer'),
  trainer('Trainer, done', calibrated),
  trainer('Trainer that does it alone', undefined, { AutoCalibrationSupported: true }),
  trainer("Trainer that can't", undefined, unable),
  trainer('Trainer on its way', undefined, { ...unable, State: Status.Connecting }),
]

/** The part about calibration in the settings of a device, for several devices. */
export const Sections = () => (
  <WithDevices>
    <Column style={{ width: 440, gap: 20, alignItems: 'stretch' }}>
      {inEachState().map((device) => (
        <CalibrationSection key={device.id} device={device} back={{}} />
      ))}
    </Column>
  </WithDevices>
)

export const Cards = () => (
  <WithDevices>
    <Row>
      {inEachState().map((device) => (
        <DeviceCard key={device.id} device={device} calibrate onClick={() => {}} />
      ))}
    </Row>
  </WithDevices>
)

/**
 * Shows the panel that calibrates a trainer by spinning down its flywheel. `onRequest` puts the simulated trainer into the state for the
 * sample screen.
 */
const Spindown = ({ name = 'Trainer 4711', onRequest = () => {} }: { name?: string; onRequest?: Change }) => {
  const device = trainer(name)
  const take = () => onRequest(device, device.calibration as SpindownCalibrationState)
  return (
    <>
      <WithDevices
        services={[calibrations(take)]}
        open={(panel) => void panel.openSidePanel(SpindownCalibrationPanel, { device }, { size: 'large' })}
      />
      <ModalStoreHost />
    </>
  )
}

const rideAt =
  (kilometresPerHour: number): Change =>
  (device, state) => {
    state.calibrationReadyChanged(true)
    device.speedChanged(kilometresPerHour)
  }

export const GettingReady = () => <Spindown />

export const SpeedUp = () => <Spindown onRequest={rideAt(21.4)} />

export const Hold = () => <Spindown name="Magnus" onRequest={rideAt(31.2)} />

export const StopPedaling = () => <Spindown onRequest={rideAt(31.2)} />

export const Successful = () => <Spindown onRequest={(_, state) => state.spindownCompletedChanged(true)} />

export const Failed = () => (
  <Spindown
    onRequest={() => {
      throw new Error('The trainer refuses.')
    }}
  />
)

export const German = SpeedUp
