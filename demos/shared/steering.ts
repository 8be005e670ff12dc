import { computed, makeObservable, reaction } from 'mobx'
import { systemClock } from '../../src/core/clock'
import type { TaggedLoggerFactory } from '../../src/core/logging/tagged-logger'
import type { DeviceDiscoveryModel } from '../../src/devices/model/device-discovery-model'
import type { DeviceCommands } from '../../src/devices/model/device-service'
import type { DeviceViewModel } from '../../src/devices/model/device-view-model'
import { MinimumErgModeDetector, type RiderValues } from '../../src/devices/protocols/minimum-erg'
import type { TrainerModeRequest } from '../../src/devices/protocols/trainer-modes'
import { TrainerMode } from '../../src/enums/devices'

const { Erg, Resistance, Standard } = TrainerMode

/** Reads and controls the connected trainers and sensors. A command goes to all devices that support it. */
export class Steering implements RiderValues {
  readonly #detector: MinimumErgModeDetector
  /** Target power in watts. */
  #target = 0

  constructor(
    private readonly registry: DeviceDiscoveryModel,
    private readonly commands: DeviceCommands,
    loggers: TaggedLoggerFactory,
  ) {
    makeObservable(this, { power: computed, speed: computed })
    this.#detector = new MinimumErgModeDetector(this, systemClock, loggers.makeTaggedLogger('MinimumErgModeDetector'))
    registry.register({ canExecute: () => true, execute: tellOfCalibrations })
    reaction(
      () => this.#detector.isMinimumErgModeActive,
      (isActive) => {
        console.log(isActive ? 'The rider has stopped' : 'The rider is back')
        this.#steer({ mode: Erg, targetWatts: isActive ? this.#detector.minimumErgModePower : this.#target })
      },
    )
  }

  get power() {
    return this.#trainer?.power ?? null
  }

  get speed() {
    return this.#trainer?.speed ?? null
  }

  /** Runs a command for the devices, such as a new target. Returns false if the command is unknown. */
  obey(command: string, value: number): boolean {
    if (command === 'calibrate')
      this.#tell('the request to calibrate', (device) => device.isCalibrationSupported && this.commands.requestCalibration(device.id))
    else if (Number.isNaN(value)) return false
    else if (command === 'erg') this.#hold(value)
    else if (command === 'resistance') this.#steer({ mode: Resistance, scale: value })
    else if (command === 'level') this.#steer({ mode: Standard, level: value })
    else if (command === 'tilt')
      this.#tell(`tilt ${value}`, (device) => device.supportsTilt && this.commands.setTiltPercentage(device.id, value))
    else return false
    return true
  }

  /** Describes what each device measures now. */
  describe(): string {
    return this.#connected
      .map(({ name, power, cadence, speed, heartRate, batteryLevel }) => {
        const values = [
          [power, 0, 'W'],
          [cadence, 0, 'rpm'],
          [speed, 1, 'km/h'],
          [heartRate, 0, 'bpm'],
          [batteryLevel && batteryLevel * 100, 0, '% battery'],
        ] as const
        const texts = values.map(([value, digits, unit]) => (typeof value === 'number' ? `${value.toFixed(digits)} ${unit}` : ''))
        return `${name}: ${texts.filter(Boolean).join(', ') || 'nothing yet'}`
      })
      .join('\n')
  }

  get #connected() {
    return this.registry.discoveredDevices.filter(({ isConnected }) => isConnected)
  }

  get #trainer() {
    return this.#connected.find(({ isTrainer }) => isTrainer)
  }

  #hold(watts: number) {
    this.#target = watts
    this.#steer({ mode: Erg, targetWatts: watts })
    this.#detector.startMonitoring()
  }

  #steer(request: TrainerModeRequest) {
    if (request.mode !== Erg) this.#detector.stopMonitoring()
    const isAble = ({ supportedTrainerModes }: DeviceViewModel) => supportedTrainerModes.includes(request.mode)
    this.#tell(JSON.stringify(request), (device) => isAble(device) && this.commands.setDeviceTrainerMode(device.id, request))
  }

  /** Sends a command to the devices without waiting for them, as one may be slow while the next command arrives. */
  #tell(what: string, command: (device: DeviceViewModel) => Promise<void> | false) {
    const orders = this.#connected.map((device) => [device.name, command(device)] as const).filter(([, done]) => done)
    if (orders.length === 0) console.log(`No connected device takes ${what}`)
    for (const [name, done] of orders) {
      Promise.resolve(done).then(
        () => console.log(`${name} has taken ${what}`),
        (error) => console.log(`${name} has not taken ${what}: ${error.message}`),
      )
    }
  }
}

function tellOfCalibrations(device: DeviceViewModel) {
  reaction(
    () => device.isCalibrationReady,
    (isReady) => isReady && console.log(`${device.name}: pedal up to ${device.spindownCalibrationReadySpeed} km/h, then stop`),
  )
  reaction(
    () => device.isCalibrating,
    (isCalibrating) => {
      const result = device.spindownCalibrationResult ?? device.zeroCalibrationResult
      if (!isCalibrating) console.log(`${device.name}: the calibration has ended ${JSON.stringify(result)}`)
    },
  )
}
