import type { GaugeInputs } from '../player/view-model/power-gauge'
import type { GroupRider } from './riders'

/** Values for the gauge that shows another rider's power. Some riders only share it in percent of their FTP. */
export class RiderPowerStats implements GaugeInputs {
  constructor(private readonly rider: GroupRider) {}

  get maxWatts(): number | null {
    const { ftp } = this.rider
    return ftp === undefined ? null : 1.5 * ftp
  }

  get intervalStartTick(): number | null {
    return this.rider.currentIntervalSummary?.startTick ?? null
  }

  get averagePower(): number | null {
    return this.rider.currentIntervalSummary?.averagePower ?? null
  }

  get tick(): number | null {
    return this.rider.tick
  }

  get showDot(): boolean {
    return this.rider.currentIntervalSummary?.isFake === false
  }

  get smoothedPower(): number | null {
    const { deviceState, ftp } = this.rider
    const { t, v } = deviceState.p ?? { t: 'w', v: deviceState.sP }
    if (v === null || t === 'w') return v
    return ftp === undefined ? null : (v * ftp) / 100
  }

  get targetPower(): number | null {
    return this.rider.target
  }
}
