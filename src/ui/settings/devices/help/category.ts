import { makeAutoObservable, runInAction } from 'mobx'
import type { DeviceDetailRow } from '../../../../db/tables/devices'
import type { DeviceDetailService } from '../../../../domain/devices/details'
import { SensorType } from '../../../../enums/devices'
import { messages } from './messages'

export interface DeviceHelpCategory {
  readonly sensorType: SensorType
  /** Name of the catalogue entry that stands for all devices of this type. It's in English in every language. */
  readonly name: string
  /** Translated name that members see. */
  readonly displayName: string
}

export const deviceHelpCategories: readonly DeviceHelpCategory[] = [
  { sensorType: SensorType.HeartRate, name: 'Heart Rate Monitor', displayName: messages.heartRateMonitors },
  { sensorType: SensorType.Power, name: 'Power Meter', displayName: messages.powerMeters },
  { sensorType: SensorType.Trainer, name: 'Smart Trainer', displayName: messages.smartTrainers },
  { sensorType: SensorType.SpeedCadence, name: 'Speed & Cadence Sensor', displayName: messages.speedCadenceSensors },
  { sensorType: SensorType.Wattloom, name: 'Wattloom', displayName: messages.wattloom },
]

/** Lists the devices of one type that the help has texts about. The member can search the list. */
export class DeviceCategoryViewModel {
  searchText = ''
  private category?: DeviceHelpCategory
  private known: readonly DeviceDetailRow[] = []

  constructor(private readonly details: Pick<DeviceDetailService, 'devicesBySensor'>) {
    makeAutoObservable<this, 'details'>(this, { details: false, init: false }, { deep: false })
  }

  async init(sensorType: SensorType) {
    const category = deviceHelpCategories.find((one) => one.sensorType === sensorType)
    if (!category) throw new Error(`unable to find category for SensorType: ${sensorType}`)
    const known = await this.details.devicesBySensor(sensorType)
    runInAction(() => Object.assign(this, { category, known }))
  }

  /** The type of device that the list shows. Available once `init` has completed. */
  get deviceCategory(): DeviceHelpCategory {
    return this.category!
  }

  /** The catalogue entry that stands for all devices of this type. Undefined in old catalogues. */
  get parentDevice(): DeviceDetailRow | undefined {
    return this.known.find(({ name }) => name === this.category?.name)
  }

  /**
   * Devices whose names contain the search text, sorted by name. The entry that stands for the whole type is left out, unless it's the only
   * one.
   */
  get deviceDetails(): readonly DeviceDetailRow[] {
    const wanted = this.searchText.toLocaleUpperCase()
    const unlisted = [null, '', this.category?.name]
    const isListed = ({ name, sensorType }: DeviceDetailRow) => !unlisted.includes(name) || sensorType === SensorType.Wattloom
    return this.known
      .filter((device) => device.name?.toLocaleUpperCase().includes(wanted) && isListed(device))
      .sort((a, b) => (a.name! < b.name! ? -1 : Number(a.name! > b.name!)))
  }

  setSearchText(text: string) {
    this.searchText = text
  }
}
