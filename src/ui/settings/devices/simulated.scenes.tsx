/*
 * Scenes of the panels for simulated devices, fed by four devices in memory and a manager whose
 * `save` does nothing. `Opened` shows the list and, given an index, also the form of that device
 * beside it.
 */
import { observable } from 'mobx'
import { systemClock } from '../../../core/clock'
import { newSimulatedDevice } from '../../../devices/model/simulated/config'
import { SimulatedBleDevice } from '../../../devices/model/simulated/device'
import { SimulatedDeviceManager } from '../../../devices/model/simulated/manager'
import { SensorType } from '../../../enums/devices'
import type { NavigationStore } from '../../kit/side-panel/navigation-store'
import { SimulatedDeviceEditor, SimulatedDevicesPanel } from './simulated'
import { standIn, WithDevices } from './test-devices'

/**
 * The order matters, as the scenes choose a device by its index: 2 is the heart rate sensor.
 */
const kinds = [SensorType.None, SensorType.Power, SensorType.HeartRate, SensorType.SpeedCadence]

const Opened = ({ edited }: { edited?: number }) => {
  // The index makes ids and names unique: the second device has id `1` and is called
  // `SimPower#4K71`.
  const devices = observable.array(
    kinds.map((kind, at) => new SimulatedBleDevice(newSimulatedDevice(`${at}`, `Sim${SensorType[kind]}#4K7${at}`, kind), systemClock)),
    { deep: false },
  )
  const open = (panel: NavigationStore) => {
    void panel.openSidePanel(SimulatedDevicesPanel)
    // Compared with undefined because 0 is a valid index.
    const device = edited !== undefined && devices[edited]
    if (device) panel.openSlideOut(SimulatedDeviceEditor, { device }, { slideOutSide: 'left', size: 'medium' })
  }
  return <WithDevices services={[standIn(SimulatedDeviceManager, { devices, save: async () => {} })]} open={open} />
}

export const Listed = () => <Opened />

export const EditedTrainer = () => <Opened edited={0} />

export const EditedStrap = () => <Opened edited={2} />
