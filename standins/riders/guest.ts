import { observable, runInAction } from 'mobx'
import { WebSocket } from 'ws'
import { type Clock, systemClock } from '../../src/core/clock'
import type { AudioVideoStreamManager } from '../../src/groupride/media/stream-manager'
import { DesktopGroupNetworkManager, type GroupRideSurroundings } from '../../src/groupride/network-manager'
import type { GroupRoomInfo } from '../../src/groupride/protocol'
import { RoomServiceAccess } from '../../src/groupride/room-service/client'
import { memberSettingDefaults } from '../../src/members/setting-keys'
import { PlayerStage } from '../../src/player/commands'

const log = { log() {}, logWithIndexing() {}, logWithoutIndexing() {} }
const ftp = 220
/** The power in watts and in percent of the FTP that the workout asks for. The simulated rider's power varies around it. */
const target = { leftWatts: 165, rightWatts: 165, leftPercent: 75, rightPercent: 75 }

/** A simulated rider in a group ride. It uses the application's code for groups, but has no screen and no camera. */
export class Guest {
  stage: PlayerStage | null = null
  /** Index of the workout's next second. */
  tick = 0
  readonly online = observable({ isOnline: true })
  readonly microphone = observable({ isOn: false, turnOff: () => runInAction(() => (this.microphone.isOn = false)) })
  readonly webcam = observable({ isOn: false, turnOff: () => runInAction(() => (this.webcam.isOn = false)) })
  readonly service: RoomServiceAccess
  readonly group: DesktopGroupNetworkManager
  #stopRiding = () => {}
  #seconds = 0

  constructor(
    readonly name: string,
    private readonly memberId: number,
    /** Returns the address of the web service. */
    url: () => string,
    private readonly clock: Clock = systemClock,
    messageBus: GroupRideSurroundings['messageBus'] = { publish: async () => undefined as never },
    computer = `computer of ${name}`,
  ) {
    const { microphone, webcam } = this
    const media = { microphone, webcam, audioGainLevel: 0, isGating: false, watchForMediaDeviceChanges: () => () => {} }
    const open = (address: string) => new WebSocket(address)
    this.service = new RoomServiceAccess(() => `${url().replace('http', 'ws')}/rooms`, open, clock)
    this.group = new DesktopGroupNetworkManager(media as unknown as AudioVideoStreamManager, {
      log,
      managerLog: log,
      online: this.online,
      messageBus,
      service: this.service,
      members: { current: { id: memberId, username: name, firstName: name, ftp, isAdmin: false, memberSettings: {} } },
      settings: { value: (key: string) => memberSettingDefaults[key as keyof typeof memberSettingDefaults] as any },
      uniqueId: { id: computer, init: async () => {} },
      systemInfo: { gitCommitHash: 'development', appVersion: '1.0.0.0' },
      windowSize: { innerWidth: 1280, innerHeight: 800 },
    })
    this.group.kickedFromRoomListener = () => this.leave()
    this.group.remoteMasterStatusEventListener = ({ stage, nextTick }) => {
      if (!this.stage) this.tick = nextTick ?? 0
      if (stage) this.#be(stage)
    }
  }

  async join(room: GroupRoomInfo) {
    const result = await this.group.joinGroupWorkout(room)
    this.#tell()
    return result
  }

  /** Starts or pauses the group's workout. Only the host of the group can do that. */
  press(stage: PlayerStage) {
    if (this.group.isMaster) this.#be(stage)
  }

  /** Starts riding: plays each second of the workout once the host of the group allows it. */
  ride() {
    const { group, tick } = this
    // The power of each simulated rider rises and falls at other moments.
    const swing = 12 * Math.sin(this.#seconds++ / 7 + this.memberId)
    const watts = this.stage === PlayerStage.Paused ? 0 : Math.round(target.leftWatts + swing)
    group.onDeviceStateChanged({
      cadence: watts && 88,
      heartRate: 140,
      instantaneousPower: watts,
      smoothedPower: watts,
      speed: null,
      isPowerAvailable: true,
      isPedalingAvailable: true,
      powerSource: null,
    })
    if (this.stage === PlayerStage.Running) {
      group.onTick({ tick, target })
      this.tick++
      this.#tell()
    }
    this.#stopRiding = this.clock.after(1000, () => this.ride())
  }

  leave() {
    this.#stopRiding()
    this.group.dispose()
  }

  #be(stage: PlayerStage) {
    this.stage = stage
    this.#tell()
  }

  #tell() {
    const countdown = { countdownSeconds: 6, hasCountdownCompletedOnce: false, isCountingDown: false }
    this.group.onPlayerStatusChanged({ ...countdown, stage: this.stage, nextTick: this.tick })
  }
}
