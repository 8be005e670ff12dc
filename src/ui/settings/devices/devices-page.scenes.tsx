/*
 * Sample scenes for the devices page, its cards and the two transport panels. `WithDevices`
 * supplies the devices and tells whether ANT+ and Bluetooth are available, and the scenes vary
 * those inputs. Page scenes sit in a window-sized frame, while the panel scenes open a side panel
 * through a callback.
 */
import { DeviceConnectionStatus as Status } from '../../../devices/states'
import { Column } from '../../kit/gallery/layout'
import { kitElement } from '../../kit/kit-element'
import { colorPalette, defaultSurfaceColor } from '../../kit/tokens'
import { DeviceCard } from './card'
import { DevicesPage } from './page'
import { powerMeter, strap, trainer, WithDevices } from './test-devices'
import { AntPlusPanel, BluetoothPanel } from './transport-panels'

/** Frame as large as the application's smallest window. */
const Window = kitElement('div')(({ theme }) => ({
  display: 'flex',
  flexDirection: 'column',
  width: 960,
  height: 640,
  margin: -24,
  background: colorPalette[defaultSurfaceColor(theme.mode)],
}))

/**
 * A function rather than a constant, so that scenes don't share device models. The entries after
 * the first cover all five connection states, and the long name runs into the two-line clamp of
 * the card's heading.
 */
const inEachState = () => [
  trainer(),
  powerMeter('Power meter in the left crank of the winter bike, with the old batteries', Status.Connected),
  trainer('Trainer 4712', Status.Connecting),
  strap('Strap 1201', Status.Interrupted),
  strap('Strap 1202', Status.Disconnecting),
  powerMeter('Power Meter', Status.Disconnected),
]

export const DevicesInEachState = () => (
  <WithDevices devices={inEachState()}>
    <Window>
      <DevicesPage />
    </Window>
  </WithDevices>
)

export const Searching = () => (
  <WithDevices ant={false}>
    <Window>
      <DevicesPage />
    </Window>
  </WithDevices>
)

/**
 * The list still holds a trainer while both transports are off, unlike `Searching`, which turns
 * off only ANT+ and passes no list.
 */
export const NoSignal = () => (
  <WithDevices devices={[trainer()]} ant={false} bluetooth={false}>
    <Window>
      <DevicesPage />
    </Window>
  </WithDevices>
)

export const AboutBluetooth = () => <WithDevices open={(panel) => void panel.openSidePanel(BluetoothPanel, {})} />

export const AboutAntPlus = () => <WithDevices ant={false} open={(panel) => void panel.openSidePanel(AntPlusPanel, {})} />

/**
 * Renders the cards directly, without the page. `onClick` is empty, so pressing the pair button on
 * a card doesn't start pairing here.
 */
export const German = () => (
  <WithDevices>
    <Column>
      {inEachState().map((device) => (
        <DeviceCard key={device.id} device={device} onClick={() => {}} />
      ))}
    </Column>
  </WithDevices>
)
