import { computed, makeObservable, reaction } from 'mobx'
import { BusValueConsumer } from '../../core/bus/bus-values'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { SystemInfoProvider } from '../../core/system-info'
import { trackedAction } from '../../core/tracked-action'
import type { DomainDbContext } from '../../domain/context'
import { PowerMatchMode, TrainerMode } from '../../enums/devices'
import type { ActiveDeviceSelector } from './active-device-selector'
import type { DeviceDiscoveryModel } from './device-discovery-model'
import type { DeviceViewModel } from './device-view-model'
import type { TrainerModeConfigurationSession } from './trainer-modes/trainer-mode-configuration-session'
import type { VirtualPowerDevice } from './virtual-power-device'

// Usage statistics about the riders' equipment. They help to decide which hardware to support.

/** Logs on what kind of computer the member rides. */
export class ClientDeviceInfoTracker {
  #machine: { readonly manufacturer?: string; readonly model?: string } = {}

  constructor(
    private readonly bus: MessageBus,
    private readonly systemInfo: Pick<SystemInfoProvider, 'osName' | 'systemLocale'>,
    /** Returns the monitor on which the application's window is. */
    private readonly screen: () => Pick<Screen, 'width' | 'height'>,
    private readonly log: TaggedLogger,
  ) {}

  init() {
    new BusValueConsumer('SystemInfo', this.bus).whenValueOnce((text) => {
      this.#machine = JSON.parse(text)
      this.logClientDeviceInfo()
    })
    this.bus.subscribe(MessageType.RideIsLoaded, ({ workoutRecordId }) => {
      if (workoutRecordId !== null) this.logClientDeviceInfo()
    })
  }

  logClientDeviceInfo() {
    const { width, height } = this.screen()
    track(this.bus, this.log, 'Failed to retrieve client device info due to exception: ', {
      ClientDeviceLanguage: () => this.systemInfo.systemLocale,
      ClientDeviceScreenDimensions: () => `${Math.max(width, height)}x${Math.min(width, height)}`,
      ClientDeviceManufacturer: () => (this.systemInfo.osName === 'Mac' ? 'Apple' : this.#machine.manufacturer),
      ClientDeviceModel: () => this.#machine.model,
    })
  }
}

/** Logs the trainer's mode when a ride starts, and whether its targets are adjusted to a power meter. */
export class ClientSettingsTracking {
  constructor(
    private readonly bus: MessageBus,
    private readonly session: Pick<TrainerModeConfigurationSession, 'getUserConfiguration'>,
    private readonly devices: Pick<DeviceDiscoveryModel, 'lastActiveTrainer'>,
    private readonly log: TaggedLogger,
  ) {}

  init() {
    this.bus.subscribe(MessageType.RideStarted, () => {
      const { lastActiveTrainer: trainer } = this.devices
      if (!trainer?.stateShowsUserIntentToConnect) return
      track(this.bus, this.log, 'Error tracking trainer settings: ', {
        ClientSettingTrainerMode: () => TrainerMode[this.session.getUserConfiguration(trainer)?.trainerMode ?? -1],
        ClientSettingsPowerMatch: () => PowerMatchMode[trainer.powerMatch ?? -1],
      })
    })
  }
}

/** Logs the makers of the trainers and power meters that provide the power, each maker only once during a ride. */
export class RidePowerSourceManufacturerTracker {
  #rideId: string | null = null
  #stop = () => {}

  constructor(
    private readonly bus: MessageBus,
    private readonly source: Pick<PowerSourceManufacturer, 'powerSourceManufacturer'>,
  ) {}

  init() {
    this.bus.subscribe(MessageType.RideStarted, ({ workoutRecordId }) => this.onRideBoundary(workoutRecordId))
    this.bus.subscribe(MessageType.RideIsLoaded, ({ workoutRecordId }) => {
      if (workoutRecordId === null) this.onRideBoundary(null)
    })
  }

  /** Starts logging the makers of devices for a new ride. `rideId` is null when no ride is loaded any more. */
  onRideBoundary(rideId: string | null) {
    if (rideId === this.#rideId) return
    this.#rideId = rideId
    this.#stop()
    if (rideId === null) return
    const seen = new Set<string>()
    this.#stop = reaction(
      () => this.source.powerSourceManufacturer,
      (name) => {
        if (!name || seen.has(name)) return
        seen.add(name)
        void this.bus.publish(trackedAction('RidePowerSourceManufacturer', name))
      },
      { fireImmediately: true },
    )
  }
}

/** Returns the maker of the device that measures the power. Observable. */
export class PowerSourceManufacturer {
  constructor(
    private readonly selector: Pick<ActiveDeviceSelector, 'powerDevice'>,
    private readonly virtualPower: Pick<VirtualPowerDevice, 'isConnected'>,
    private readonly db: Pick<DomainDbContext, 'antManufacturers'>,
  ) {
    makeObservable(this, { powerSourceManufacturer: computed })
  }

  get powerSourceManufacturer(): string | null {
    const { powerDevice } = this.selector
    return (powerDevice && this.#makerOf(powerDevice)) || (this.virtualPower.isConnected ? 'virtual-power' : null)
  }

  #makerOf({ isBluetooth, bluetoothManufacturerName, isAnt, antManufacturerId }: DeviceViewModel): string | undefined {
    if (isBluetooth && bluetoothManufacturerName) return bluetoothManufacturerName
    return isAnt && antManufacturerId !== null ? this.db.antManufacturers.held?.find('id', antManufacturerId)[0]?.name : undefined
  }
}

/**
 * Publishes usage statistics whose values are known. Errors are only logged: thrown ones would keep the message that
 * led here from its other subscribers.
 */
function track(bus: MessageBus, log: TaggedLogger, failure: string, actions: Readonly<Record<string, () => string | undefined>>) {
  for (const [action, read] of Object.entries(actions)) {
    try {
      const value = read()
      if (value) void bus.publish(trackedAction(action, value))
    } catch (error) {
      log.logWithIndexing(failure, error)
    }
  }
}
