import type { TaggedLogger } from '../core/logging/tagged-logger'
import type { RideSecond } from '../domain/rides/file/ride-lines'

/** Log of a ride. It has a line for each second, so that support can see what the rider saw. */
export class PlayerLogger {
  /** If false, the log has no lines for the single seconds of the ride. */
  enableLogging = true

  constructor(private readonly logger: Pick<TaggedLogger, 'log' | 'logWithIndexing' | 'logWithoutIndexing'>) {}

  log(...values: unknown[]) {
    this.logger.log(...values)
  }

  logWithIndexing(...values: unknown[]) {
    this.logger.logWithIndexing(...values)
  }

  logWithoutIndexing(...values: unknown[]) {
    this.logger.logWithoutIndexing(...values)
  }

  logTickData(second: Pick<RideSecond, 'ticks' | 'cadence' | 'heartRate' | 'power' | 'speed' | 'targetPower'>, text: string) {
    if (!this.enableLogging) return
    const { ticks, cadence, heartRate, power, speed, targetPower } = second
    const time = [Math.floor(ticks / 60), ticks % 60].map((part) => String(part).padStart(2, '0')).join(':')
    const fields = [
      `Player[${time}]`,
      `Cadence: ${wholeNumber(cadence)}`,
      `HR: ${wholeNumber(heartRate)}`,
      `Power: ${wholeNumber(power)}`,
      `Speed: ${wholeNumber(speed)}`,
      `Target Power: ${targetPower}`,
      text,
    ]
    this.log(fields.join('\t'))
  }
}

const wholeNumber = (value: number | null) => (value === null ? 'null' : Math.floor(value))
