import { VirtualPowerDevice } from '../../../devices/model/virtual-power-device'
import type { Trainer } from '../../../domain/trainers'
import { Column } from '../../kit/gallery/layout'
import { helpTexts, wattloomForm } from './test-catalogue'
import { powerMeter, speedSensor, standIn, WithDevices } from './test-devices'
import { WattloomScreen, WattloomStatusBar } from './wattloom'

/** Opens the form in which members choose their trainer's model. `trainer` is the id of the model chosen so far; 0 means none. */
const Opened = ({ trainer, hasSpeed = true }: { trainer: number; hasSpeed?: boolean }) => (
  <WithDevices
    devices={hasSpeed ? [speedSensor()] : []}
    services={[...helpTexts, wattloomForm(trainer)]}
    open={(panel) => void panel.openSidePanel(WattloomScreen, {}, { size: 'medium' })}
  />
)

export const Off = () => <Opened trainer={0} />

export const WithResistance = () => <Opened trainer={8} />

export const WithoutSpeed = () => <Opened trainer={8} hasSpeed={false} />

export const German = WithResistance

const named = (name: string) => ({ name }) as Trainer

/** Status bars in the smallest window. */
export const StatusBars = () => (
  <Column style={{ width: 960, margin: -24, alignItems: 'stretch' }}>
    <WithDevices>
      <WattloomStatusBar />
    </WithDevices>
    <WithDevices devices={[powerMeter()]}>
      <WattloomStatusBar />
    </WithDevices>
    <WithDevices
      services={[
        standIn(VirtualPowerDevice, {
          isConnected: true,
          power: 214,
          trainerManufacturer: named('Magnetic Trainers'),
          trainerModel: named('Magnetic Trainer with Remote Lever on the Handlebar'),
          trainerResistance: null,
        }),
      ]}
    >
      <WattloomStatusBar />
    </WithDevices>
  </Column>
)
