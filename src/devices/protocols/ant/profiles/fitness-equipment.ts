import { makeObservable, observable } from 'mobx'
import { AntDeviceType } from '../../../../domain/devices/identity'
import { FitnessEquipmentPage, readTrainerData, readTrainerSpeed } from '../../fitness-equipment'
import type { AntParsedMessage } from '../data-messages'
import type { AntProfile } from './profile'

export class AntFitnessEquipmentProfile implements AntProfile {
  /** Power in watts that the trainer measures. Trainers of some makers send 4095 for "no power". */
  power: number | undefined = undefined
  cadence: number | undefined = undefined
  speed: number | undefined = undefined

  constructor() {
    makeObservable(this, { power: observable, cadence: observable, speed: observable })
  }

  take({ deviceTypeId, pageNumber, payload }: AntParsedMessage) {
    if (deviceTypeId !== AntDeviceType.FitnessEquipment_0x11) return
    if (pageNumber === FitnessEquipmentPage.General) {
      const speed = readTrainerSpeed(payload)
      if (speed !== undefined && speed < 150) this.speed = speed
    }
    if (pageNumber === FitnessEquipmentPage.Trainer) {
      const { power, cadence } = readTrainerData(payload)
      this.power = power
      this.cadence = cadence ?? this.cadence
    }
  }
}
