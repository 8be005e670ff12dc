import { makeAutoObservable, observable, observableRef, runInAction } from 'mobx'
import type { DeviceState } from '../../devices/model/active-device-subject'
import type { MemberRole } from '../../enums/member'
import { memberSettingDefaults } from '../../members/setting-keys'
import { PlayerBehaviorFactory } from '../behavior'
import type { ControlMessage } from '../commands'
import { noReadings, type TestRide, testPlayer } from '../test-player'
import type { PlayerDialog, PlayerDialogs, ShownRide, ViewModelServices } from './surroundings'
import { WorkoutPlayerViewModel } from './workout-player-view-model'

const pedaling: DeviceState = { ...noReadings, cadence: 90, instantaneousPower: 200, isPowerAvailable: true, isPedalingAvailable: true }

/** For tests: remembers the open dialog and can press its buttons. */
class TestDialogs implements PlayerDialogs {
  config: PlayerDialog | null = null

  constructor() {
    makeAutoObservable(this, { config: observableRef })
  }

  get isShown() {
    return this.config !== null
  }

  get title() {
    const { basicModalProps, componentProps } = this.config ?? {}
    return basicModalProps?.title ?? componentProps ?? null
  }

  openModal(dialog: PlayerDialog) {
    this.config = dialog
  }

  closeModal() {
    this.config = null
  }

  press(name: string) {
    const { primaryButton, secondaryButton, tertiaryButton } = this.config!.basicModalProps!
    const button = [primaryButton, secondaryButton, tertiaryButton].find((one) => one?.content === name)
    if (!button) throw new Error(`"${this.title}" has no button "${name}"`)
    button.onClick()
  }
}

interface TestScreen extends Partial<ShownRide> {
  ride?: TestRide
  services?: Partial<ViewModelServices>
  roles?: MemberRole[]
}

/** For tests: a ride with a real workout player. The test controls time and devices. The rider's FTP is 200 W. */
export async function testViewModel({ ride, services, roles = [], ...shown }: TestScreen = {}) {
  const world = await testPlayer(ride)
  const { time, messageBus, devices, player: core, args } = world
  const sent = [] as ControlMessage[]
  const window = { isBlocked: false, closed: 0 }
  const stored = [] as unknown[]
  const closeEvents = new Set<() => void>()
  const dialogs = new TestDialogs()
  const rideData = observable({ hasPower: true })
  const update = async (changes: object) => void stored.push(changes)
  const handleClose = () => {
    for (const listener of closeEvents) listener()
    if (!window.isBlocked) window.closed++
  }
  const player = new WorkoutPlayerViewModel(
    {
      messageBus,
      clock: time,
      modalService: dialogs,
      rideData,
      newFtpDialog: () => null,
      notices: { show: (id) => stored.push(id) },
      loggers: { makeTaggedLogger: () => ({ logWithIndexing() {}, logWithoutIndexing() {} }) as any },
      members: {
        current: { isCadenceTriggeringPermitted: true, weightKg: 70, hasRole: (role: MemberRole) => roles.includes(role) } as any,
        update,
        updateFtp: (ftp, source) => update({ ftp, source }),
        memberSettingService: { value: (key: keyof typeof memberSettingDefaults) => memberSettingDefaults[key] } as any,
      },
      trainerModes: { getUserConfiguration: () => null },
      devices: { lastActiveTrainer: undefined },
      behaviorFactories: [new PlayerBehaviorFactory()],
      window: {
        handleClose,
        isCloseBlocked: () => window.isBlocked,
        setCloseBlocked: (isBlocked) => void (window.isBlocked = isBlocked),
        subscribeToCloseEvents(listener) {
          closeEvents.add(listener)
          return () => closeEvents.delete(listener)
        },
      },
      ...services,
    },
    {
      workoutId: args.initResult.workout.workoutId,
      workoutRecordId: null,
      mode: 'default',
      memberFtp: 200,
      recommendationReason: null,
      progressionId: null,
      progressionLevel: 0,
      profileId: null,
      markResumedRideNotInUse: async (id) => stored.push(`${id} not in use`),
      ...shown,
    },
  )
  player.controlMessages.subscribe((message) => {
    sent.push(message)
    core.onControlMessage(message)
  })
  player.listenToDevices((listener) => core.subscribeToDeviceState(listener))
  player.attachToPlayer(core)
  /** Lets seconds of the ride pass, with a sensor reading in each. */
  const pass = (seconds: number, reading: Partial<DeviceState> = {}) => {
    for (let second = 0; second < seconds; second++) {
      time.pass(1000)
      devices.emit({ ...pedaling, ...reading })
    }
  }
  return {
    player,
    core,
    time,
    dialogs,
    sent,
    stored,
    window,
    handleClose,
    pass,
    stand: (seconds: number) => pass(seconds, { cadence: 0, instantaneousPower: 0 }),
    setPower: (hasPower: boolean) => runInAction(() => void (rideData.hasPower = hasPower)),
    sentTypes: () => sent.splice(0).map(({ type }) => type),
  }
}
