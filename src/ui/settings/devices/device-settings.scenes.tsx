/*
 * Sample scenes for the settings panel of a device. Each scene builds a simulated device and gives
 * `WithDevices` a callback, made by `openFor`, that opens the panel through the navigation store
 * it receives.
 */
import type { DeviceViewModel } from '../../../devices/model/device-view-model'
import { PowerMatchMode } from '../../../enums/devices'
import type { NavigationStore } from '../../kit/side-panel/navigation-store'
import { DeviceNameEditor } from './name-editor'
import { DeviceSettingsPanel } from './settings-panel'
import { powerMeter, trainer, WithDevices } from './test-devices'

const openFor = (device: DeviceViewModel) => (panel: NavigationStore) =>
  void panel.openSidePanel(DeviceSettingsPanel, { device }, { size: 'large' })

/** Settings of a trainer whose power is adjusted to that of a power meter, with a difference in watts. */
export const OfTrainer = () => {
  const device = trainer()
  device.powerMatchChanged(PowerMatchMode.Manual, 12)
  return <WithDevices open={openFor(device)} />
}

export const OfPowerMeter = () => <WithDevices open={openFor(powerMeter())} />

export const WithNameEditor = () => {
  // One device is shared by the panel and the name editor, so both work on the same model.
  const device = trainer()
  const open = (panel: NavigationStore) => {
    openFor(device)(panel)
    panel.openSlideOut(DeviceNameEditor, { device }, { slideOutSide: 'left', size: 'medium' })
  }
  return <WithDevices open={open} />
}

/**
 * Same scene under a second name; nothing here sets a language.
 */
export const German = WithNameEditor
