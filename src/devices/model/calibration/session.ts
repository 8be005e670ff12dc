import type { DateTime } from 'luxon'
import type { Clock } from '../../../core/clock'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import type { DeviceCalibrationRow } from '../../../db/tables/devices'
import type { CalibrationStore } from '../../../domain/devices/calibration'
import { typedMatchOptionsForSensor } from '../../../domain/devices/identity'
import type { AutoZeroStatus } from '../../../enums/devices'
import { translate } from '../../../members/locale/catalog'
import { SpindownCalibrationState } from '../calibration-state'
import type { DeviceCommands } from '../device-service'
import type { DeviceViewModel } from '../device-view-model'
import { messages } from './messages'

/** Power meters say their offset several times, and a stick may hear each of them on two channels. */
const repeatedWithinMs = 2000

/** What sessions need besides their device. */
export interface CalibrationTools {
  readonly devices: Pick<DeviceCommands, 'requestCalibration' | 'cancelCalibration'>
  readonly store: Pick<CalibrationStore, 'isEnabled' | 'getLastCalibration' | 'save'>
  readonly clock: Clock
  readonly log: TaggedLogger
}

/** Calibrates one power meter as often as its rider wants. How it goes, `device.calibration` tells. */
export class CalibrationSession {
  /** Differs from one attempt to the next. */
  #attempt = {}

  constructor(
    readonly device: DeviceViewModel,
    protected readonly tools: CalibrationTools,
  ) {
    this.#loadLastCalibration().catch((error) => tools.log.log(`The last calibration of ${device.id} can't be read:`, error))
  }

  /** Null for what isn't spun down. */
  get spindown(): SpindownCalibrationState | null {
    const { calibration } = this.device
    return calibration instanceof SpindownCalibrationState ? calibration : null
  }

  /** Never fails: what goes wrong is the calibration's failure. */
  async requestCalibration() {
    const { id, isConnected, calibration } = this.device
    if (!isConnected || !calibration?.enabled) return
    this.reset()
    this.onRequested()
    const attempt = this.#attempt
    try {
      await this.tools.devices.requestCalibration(id)
    } catch (error) {
      this.tools.log.log(`Device ${id} has not taken the request to calibrate:`, error)
      if (attempt === this.#attempt) this.failed()
    }
  }

  async cancelCalibration() {
    const { id } = this.device
    this.#attempt = {}
    await this.tools.devices
      .cancelCalibration(id)
      .catch((error) => this.tools.log.log(`The calibration of device ${id} was not cancelled:`, error))
  }

  /** Forgets how the last attempt went. */
  reset() {
    this.#attempt = {}
    this.device.calibration?.calibrationFailedChanged(false, translate(messages.failed))
    this.device.calibration?.isCalibratingChanged(false)
  }

  failed(message = translate(messages.failed)) {
    this.device.calibration?.calibrationFailedChanged(true, message)
  }

  /** The device must not count as calibrating when it's back. */
  linkLost() {
    const { calibration } = this.device
    if (!calibration?.isCalibrating) return
    calibration.isCalibratingChanged(false)
    this.failed()
  }

  async zeroCalibrationCompleted(offset: number | null, completed: DateTime, autoZeroStatus: AutoZeroStatus) {
    const { lastCalibrationOffset, lastCalibrationDate: last } = this.device
    // The clock may have been set back since.
    if (last && offset === lastCalibrationOffset && Math.abs(completed.toMillis() - last.toMillis()) < repeatedWithinMs) return
    await this.remember({ autoZeroStatus, offset, temperature: null, duration: null, created: completed })
  }

  protected onRequested() {}

  protected async remember(calibration: Omit<DeviceCalibrationRow, 'id' | 'memberId' | 'deviceId'>) {
    const { device, tools } = this
    device.updateLastCalibration(calibration.offset, calibration.created)
    if (!tools.store.isEnabled) return
    // The device is calibrated all the same.
    const failed = (error: unknown) => tools.log.log(`The calibration of device ${device.id} can't be stored:`, error)
    await tools.store.save({ ...calibration, deviceId: device.id }).catch(failed)
  }

  async #loadLastCalibration() {
    const { device, tools } = this
    const last = tools.store.isEnabled && (await tools.store.getLastCalibration(device.id, typedMatchOptionsForSensor(device)))
    const { lastCalibrationDate: known } = device
    // A calibration may have ended meanwhile.
    if (last && (!known || last.created > known)) device.updateLastCalibration(last.offset, last.created)
  }
}
