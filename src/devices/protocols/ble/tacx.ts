import { makeObservable, observable, reaction, runInAction } from 'mobx'
import type { TaggedLogger } from '../../../core/logging/tagged-logger'
import { SensorType, TrainerMode } from '../../../enums/devices'
import type { BlePeripheral } from '../../contracts'
import { decodeAntFrame, encodeAntFrame } from '../ant/frames'
import { AntMessageId } from '../ant/ids'
import type { BehaviorDevice } from '../behavior'
import { EquipmentCalibration } from '../equipment-calibration'
import { FitnessEquipmentPage, readTrainerData, readTrainerSpeed, trainerModePage, userConfigurationPage } from '../fitness-equipment'
import { isTacxNeo } from '../trainer-leads'
import type { TrainerModeRequest } from '../trainer-modes'
import { advertises, type BehaviorFactory, behaviorFactory } from './behavior'
import { CalibratedBehavior } from './calibrated-behavior'
import { CscSpeedCadenceModel } from './speed-cadence'

/** Number of a radio channel in each message, as over ANT. The trainers expect it, although Bluetooth has no such channel. */
const channel = 5
const pageLength = 8
/** Value in watts with which the trainer says "no power". */
const noPower = 0xfff
/** Milliseconds for which the speed from the trainer's wheel sensor is used after the sensor's last message. It sends one each second. */
const wheelIsFreshForMs = 1200
/** Milliseconds without a message from the trainer after which commands that wait to be sent fail. */
const silenceMs = 10_000

/** Resistance from 0 to 1 that a trainer is set to during fitness tests, by a part of the trainer's name. The first match is used. */
const testResistances = { vortex: 0.6, bushido: 0.15, 'neo 2': 0.6, neo: 0.15, flux: 0.2 }

interface Command {
  page: readonly number[]
  readonly callers: { taken(): void; failed(error: unknown): void }[]
  readonly stopWaiting: () => void
}

const setsMode = ({ page }: Pick<Command, 'page'>) =>
  page[0] === FitnessEquipmentPage.TargetPower || page[0] === FitnessEquipmentPage.BasicResistance

/** A trainer that sends and receives ANT+ data pages over Bluetooth. It accepts one page after each that it has sent. */
export class TacxBLEBehavior extends CalibratedBehavior {
  readonly sensorType = SensorType.Trainer
  readonly isTrainer = true
  readonly supportsPower = true
  readonly supportsCadence = true
  readonly supportsSpeed = true
  readonly requiresWheelCircumference = true
  readonly requiresRiderWeight = true
  readonly supportedTrainerModes = [TrainerMode.Erg, TrainerMode.Resistance]
  readonly defaultErgPower = 50
  power: number | null = null
  cadence: number | null = null
  speed: number | null = null
  readonly #wheel = new CscSpeedCadenceModel()
  protected override readonly calibration = new EquipmentCalibration()
  #trainerSpeed: number | null = null
  #commands: Command[] = []
  #knowsRider = false

  constructor(logger: TaggedLogger) {
    super(logger)
    makeObservable(this, { power: observable, cadence: observable, speed: observable })
  }

  override init(device: BehaviorDevice) {
    super.init(device)
    this.disposers.add(
      this.#wheel.followWheel(device),
      reaction(
        () => this.characteristic('TacxNotify', 'TacxNotifyRx')?.raw,
        (frame) => frame && this.#hear(decodeAntFrame(frame).data.slice(1)),
      ),
      reaction(
        () => this.record('CyclingSpeedAndCadence', 'CscMeasurement'),
        (measurement) => {
          if (measurement) this.#wheel.update(measurement)
          this.#updateSpeed()
        },
      ),
      reaction(
        () => device.isConnected,
        (isConnected) => isConnected || this.#dropCommands('is lost'),
      ),
      () => this.#dropCommands('is let go'),
    )
  }

  get trainerTimeOffset() {
    return isTacxNeo(this.device?.ble?.advertisingName) ? 0 : 2
  }

  get trainerUpTimeOffset() {
    return this.trainerTimeLeads.up
  }

  get trainerDownTimeOffset() {
    return this.trainerTimeLeads.down
  }

  get defaultTestMode() {
    const name = this.device?.name.toLowerCase() ?? ''
    const Scale = Object.entries(testResistances).find(([part]) => name.includes(part))?.[1] ?? 0.6
    return { Mode: TrainerMode.Resistance, Scale } as const
  }

  get supportsSpindownCalibration() {
    return !isTacxNeo(this.device?.name)
  }

  get spindownCalibrationResult() {
    return this.calibration.result
  }

  get spindownCalibrationReadySpeed() {
    return this.calibration.readySpeed
  }

  async setTrainerMode(request: TrainerModeRequest) {
    const page = trainerModePage(request)
    if (page) await this.#command(page)
  }

  async requestCalibration() {
    // Request both kinds of calibration together: the one in which the wheel rolls to a stop, and the measurement without load.
    await this.calibration.start(this.device!, () => this.#command([FitnessEquipmentPage.Calibration, 0xc0, 0, 0, 0, 0, 0, 0]))
  }

  /** Ends the calibration. If the request for it still waits to be sent to the trainer, removes it, as it would start another one. */
  override async cancelCalibration() {
    await super.cancelCalibration()
    const waiting = this.#commands.findIndex(({ page }) => page[0] === FitnessEquipmentPage.Calibration)
    for (const { callers, stopWaiting } of waiting < 0 ? [] : this.#commands.splice(waiting, 1)) {
      stopWaiting()
      for (const { taken } of callers) taken()
    }
  }

  #hear(page: readonly number[]) {
    // If the trainer's message was cut off, ignore its values. The trainer still accepts a command after it.
    if (page.length >= pageLength) this.#read(page)
    this.#sendNext()
  }

  #read(page: readonly number[]) {
    runInAction(() => {
      this.calibration.hear(page, this.device!.clock.now())
      if (page[0] === FitnessEquipmentPage.Trainer) {
        const { power, cadence } = readTrainerData(page)
        this.power = power === noPower ? null : power
        this.cadence = cadence ?? null
      }
      if (page[0] === FitnessEquipmentPage.General) this.#trainerSpeed = readTrainerSpeed(page) ?? null
      this.#updateSpeed()
    })
  }

  /**
   * Chooses between two speeds that the trainer sends. The one from its wheel sensor is more accurate, but some
   * trainers have none, and in others it stops sending.
   */
  #updateSpeed() {
    const name = this.device?.ble?.advertisingName?.toLowerCase() ?? ''
    const { speed, timestamp } = this.#wheel
    const isFresh = timestamp !== null && this.device!.clock.now() - timestamp < wheelIsFreshForMs
    runInAction(() => {
      if (name === 'tacx neo') this.speed = speed
      else this.speed = (isFresh && !name.startsWith('tacx flux-2') ? speed : null) ?? this.#trainerSpeed
    })
  }

  /**
   * Queues a command until the trainer accepts it. Of several targets only the newest is sent; calls for older ones end
   * with the same result.
   */
  async #command(page: readonly number[]) {
    const { name, isConnected, clock } = this.device!
    if (!isConnected) throw new Error(`${name} isn't connected`)
    await new Promise<void>((taken, failed) => {
      const older = setsMode({ page }) && this.#commands.find(setsMode)
      if (older) {
        older.page = page
        older.callers.push({ taken, failed })
        return
      }
      const stopWaiting = clock.after(silenceMs, () => this.#dropCommands('says nothing'))
      this.#commands.push({ page, callers: [{ taken, failed }], stopWaiting })
    })
  }

  #sendNext() {
    if (!this.#knowsRider) {
      this.#knowsRider = true
      this.#write(userConfigurationPage(this.device!.userConfigurationStore.userWeight)).catch(() => {})
      return
    }
    const command = this.#commands.shift()
    if (!command) return
    command.stopWaiting()
    this.#write(command.page).then(
      () => command.callers.forEach(({ taken }) => taken()),
      (error) => command.callers.forEach(({ failed }) => failed(error)),
    )
  }

  #write(page: readonly number[]) {
    const data = [channel, ...page]
    return this.write('TacxNotify', 'TacxNotifyTx', [...encodeAntFrame({ messageId: AntMessageId.ACKNOWLEDGED_DATA_0x4F, data })])
  }

  #dropCommands(reason: string) {
    for (const { callers, stopWaiting } of this.#commands.splice(0)) {
      stopWaiting()
      for (const { failed } of callers) failed(new Error(`${this.device!.name} ${reason}, so it could be told nothing`))
    }
  }
}

const names = ['bushido', 'flux', 'neo', 'vortex', 'flux-2', 'flow'].map((model) => `tacx ${model} `)
const nameOf = ({ advertisingName }: BlePeripheral) => advertisingName?.toLowerCase() ?? ''

export const tacxBehaviorFactory: BehaviorFactory = {
  ...behaviorFactory('TacxBLEBehavior', TacxBLEBehavior, (peripheral) => {
    const name = nameOf(peripheral)
    return name !== '' && (advertises(peripheral, 'TacxNotify') || names.some((start) => name.startsWith(start)))
  }),
  /** Wait until the device has advertised its services, which show whether the trainer also supports the standard protocol. */
  needsMoreInfo: (peripheral) => nameOf(peripheral).startsWith('tacx '),
}
