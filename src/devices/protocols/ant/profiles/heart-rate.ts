import { makeObservable, observable } from 'mobx'
import { AntDeviceType } from '../../../../domain/devices/identity'
import { type AntParsedMessage, isMainDataPage } from '../data-messages'
import { SelfDescribingProfile } from './profile'

const battery = { page: 7, levelOf: (page: readonly number[]) => (page[1] === 0xff ? undefined : page[1]! / 100) }

export class AntHeartRateProfile extends SelfDescribingProfile {
  heartRate: number | undefined = undefined
  #beats?: number

  constructor() {
    super(AntDeviceType.HeartRate_0x78, battery)
    makeObservable(this, { heartRate: observable })
  }

  protected measure({ pageReading, payload }: AntParsedMessage) {
    // Data pages with numbers from 112 on are defined by the makers, but have the heart rate in the same place.
    if (!isMainDataPage(pageReading) && pageReading.page! < 112) return
    const [beats, heartRate] = payload.slice(6, 8) as [number, number]
    if (beats === this.#beats) return
    this.#beats = beats
    if (heartRate > 0 && heartRate < 255) this.heartRate = heartRate
  }
}
