import { reaction } from 'mobx'
import type { SettingsEndpoint } from '../api/endpoints/settings'
import type { WebOnlineService } from '../api/web-online'
import { awaitWithTimeout } from '../core/clock'
import { describeErrorMessage } from '../core/logging/errors'
import type { SystemInfoProvider } from '../core/system-info'
import type { DeviceState } from '../devices/model/active-device-subject'
import { DefaultPlayerBehavior, type PlayerBehaviorFactory } from '../player/behavior'
import type { WorkoutPlayerViewModel } from '../player/view-model/workout-player-view-model'
import { numeric, record, text, whole } from './checks'
import { type ClientSurroundings, ReturningClient } from './room-service/returning-client'

/** Where the web service wants the values of riders who ride alone. */
export interface SoloStreamingSettings {
  readonly appId: string
  readonly appVersion: string
  readonly region: string
  readonly room: string
  /** So many milliseconds the room keeps the seat of a rider who is cut off. */
  readonly timeToLive: number
  /** Who wants to hear the events joins it. */
  readonly interestGroup: number
}

const areSettings = record<SoloStreamingSettings>({
  appId: text,
  appVersion: text,
  region: text,
  room: text,
  timeToLive: numeric,
  interestGroup: whole,
})

export enum RoomEventCode {
  Device = 99,
  WorkoutTime = 100,
}

export interface SoloStreamingSurroundings extends ClientSurroundings {
  readonly systemInfo: Pick<SystemInfoProvider, 'gitCommitHash' | 'appVersion'>
}

/** Sends and never hears: there may be thousands in the room. */
export class SoloStreamingRoomClient extends ReturningClient {
  constructor(
    { appId, appVersion, region, room: name, timeToLive }: SoloStreamingSettings,
    private readonly around: SoloStreamingSurroundings,
  ) {
    const options = { suspendedPlayerLiveTime: timeToLive, emptyRoomLiveTime: 60_000 }
    super({ appId, appVersion, region, name, options }, around)
  }

  override onJoinRoom(createdByMe: boolean) {
    super.onJoinRoom(createdByMe)
    const { gitCommitHash, appVersion } = this.around.systemInfo
    this.log.logWithoutIndexing(
      `Joined room ${this.roomName}, createdByMe: ${createdByMe}, gitCommitHash: ${gitCommitHash}, appVersion: ${appVersion}`,
    )
    this.changeGroups([], null)
  }
}

/** Where the values of a ride go. */
export interface RoomStreamer {
  start(): unknown
  stop(): void
  setDeviceState(state: DeviceState): void
  setWorkoutName(name: string | null): void
  /** The second that the player shows. */
  setWorkoutTime(tick: number | null): void
}

export const nullRoomStreamer: RoomStreamer = {
  start() {},
  stop() {},
  setDeviceState() {},
  setWorkoutName() {},
  setWorkoutTime() {},
}

export class RoomDeviceStreamer implements RoomStreamer {
  constructor(
    private readonly client: SoloStreamingRoomClient,
    private readonly interestGroup: number,
  ) {}

  start() {
    return this.client.start()
  }

  stop() {
    this.client.stop()
  }

  setDeviceState({ cadence: c, heartRate: h, instantaneousPower: iP, speed: s, smoothedPower: sP }: DeviceState) {
    this.#raise(RoomEventCode.Device, { c, h, iP, s, sP })
  }

  setWorkoutName(name: string | null) {
    this.client.myActor().setCustomProperty('workoutName', name)
  }

  setWorkoutTime(tick: number | null) {
    this.#raise(RoomEventCode.WorkoutTime, { t: tick })
  }

  /** Outside of the room nobody misses it. */
  #raise(code: RoomEventCode, content: object) {
    const { client, interestGroup } = this
    if (client.isJoinedToRoom()) client.raiseEvent(code, { ...content, actorNr: client.myActor().actorNr }, { interestGroup })
  }
}

/** Riding alone, where others may follow the ride. */
export class SoloModeBehavior extends DefaultPlayerBehavior {
  #streamer = nullRoomStreamer

  constructor(
    controller: WorkoutPlayerViewModel,
    private readonly newStreamer: () => RoomStreamer,
  ) {
    super(controller)
  }

  override activate() {
    const { controller } = this
    // One that was stopped doesn't start again.
    const streamer = this.newStreamer()
    this.#streamer = streamer
    streamer.start()
    const now = { fireImmediately: true }
    this.disposer.add(
      () => streamer.stop(),
      reaction(
        () => controller.workoutName,
        (name) => streamer.setWorkoutName(name),
        now,
      ),
      reaction(
        () => controller.tickToDisplay,
        (tick) => streamer.setWorkoutTime(tick),
        now,
      ),
    )
    super.activate()
  }

  override onDeviceStateChanged() {
    this.#streamer.setDeviceState(this.controller.deviceState)
  }
}

/** In milliseconds. A ride doesn't wait longer to learn whether anybody follows it. */
const patience = 3000

export class SoloModeBehaviorFactory implements PlayerBehaviorFactory {
  #settings: SoloStreamingSettings | undefined

  constructor(
    private readonly endpoint: Pick<SettingsEndpoint, 'get'>,
    private readonly webOnline: Pick<WebOnlineService, 'isOnline'>,
    private readonly around: SoloStreamingSurroundings,
  ) {}

  async init(): Promise<void> {
    this.#settings = undefined
    const { online, service } = this.around
    if (online.isOnline && this.webOnline.isOnline) await awaitWithTimeout(this.#load(), patience, service.clock)
  }

  create(controller: WorkoutPlayerViewModel): SoloModeBehavior {
    const settings = this.#settings
    const newStreamer = () =>
      settings ? new RoomDeviceStreamer(new SoloStreamingRoomClient(settings, this.around), settings.interestGroup) : nullRoomStreamer
    return new SoloModeBehavior(controller, newStreamer)
  }

  async #load() {
    try {
      const [setting] = (await this.endpoint.get(['soloDataStreaming'])).data
      this.#settings = areSettings(setting?.value) ? setting.value : undefined
    } catch (error) {
      this.around.log.logWithoutIndexing(`Whether anybody follows this ride is unknown: ${describeErrorMessage(error)}`)
    }
  }
}
