/*
 * Connects the view model of the ride's screen to a running ride and lets a program take the place
 * of the viewer. Commands of the view model go to the ride, and the ride's device state comes
 * back. MobX reactions watch dialogs, workout texts and the question about recorded data, and turn
 * them into lines for `tell`. The caller presses buttons with `press`, or calls `look` regularly
 * so that no dialog stays unanswered. Both work on the dialog that `dialogs` currently holds.
 */
import { reaction } from 'mobx'
import type { TaggedLogger } from '../../src/core/logging/tagged-logger'
import { translate } from '../../src/members/locale/catalog'
import { memberSettingDefaults } from '../../src/members/setting-keys'
import { PlayerBehaviorFactory } from '../../src/player/behavior'
import type { PlayerMembers } from '../../src/player/member-store'
import type { NewFtpDialogProps } from '../../src/player/view-model/surroundings'
import { WorkoutPlayerViewModel } from '../../src/player/view-model/workout-player-view-model'
import { ModalStore } from '../../src/ui/kit/modal/modal-store'
import type { SteeredRide } from './ride-here'
import type { RideStore } from './ride-store'

/**
 * Common form for the buttons of ordinary dialogs and of the FTP dialog, which brings callbacks
 * instead of buttons.
 */
interface Button {
  name: string
  press: () => void
}

interface ScreenOptions {
  workoutId: number
  isResumed: boolean
  log: TaggedLogger
  tell: (line: string) => void
}

/** When a dialog opens, the simulated rider presses its first button after so many seconds. */
const patience = 5

/**
 * Stands in for the dialog's component and draws nothing. Only the props passed along with it are
 * used, by `answersTo` and for the title.
 */
const NewFtp = () => null

/** Replaces the screen of a ride in a terminal: dialogs and notices are printed as lines, and buttons are pressed by their names. */
export function openScreen(
  { player: ride, store, clock }: Pick<SteeredRide, 'player' | 'store' | 'clock'>,
  { workoutId, isResumed, log, tell }: ScreenOptions,
) {
  const { messageBus, loggers, rider, rides } = store
  const dialogs = new ModalStore()
  let isPowerAvailable = false
  ride.subscribeToDeviceState((state) => void (isPowerAvailable = state.isPowerAvailable))
  const player = new WorkoutPlayerViewModel(
    {
      messageBus,
      loggers,
      clock,
      modalService: dialogs,
      newFtpDialog: NewFtp,
      members: membersOf(store),
      trainerModes: { getUserConfiguration: () => null },
      devices: { lastActiveTrainer: undefined },
      rideData: {
        // A getter, so that each read gives the latest state from the subscription above. A plain
        // property would stay at the initial `false`.
        get hasPower() {
          return isPowerAvailable
        },
      },
      behaviorFactories: [new PlayerBehaviorFactory()],
      notices: { show: (_, { text }) => tell(translate(text)) },
      window: { isCloseBlocked: () => false, setCloseBlocked() {}, handleClose() {}, subscribeToCloseEvents: () => () => {} },
    },
    {
      workoutId,
      workoutRecordId: isResumed ? ride.workoutLoaded.guid : null,
      mode: 'default',
      memberFtp: rider.ftp,
      recommendationReason: null,
      progressionId: null,
      progressionLevel: 0,
      profileId: null,
      markResumedRideNotInUse: (guid) => rides.markNotInUse(guid),
    },
  )
  // Both directions are connected before `attachToPlayer`, so that a message sent during attaching
  // already finds its receiver.
  player.controlMessages.subscribe((message) => ride.onControlMessage(message))
  player.listenToDevices((listener) => ride.subscribeToDeviceState(listener))
  player.attachToPlayer(ride)

  let shownFor = 0
  // Read afresh on each call, as the dialog may have changed. The order counts, because the first
  // button is the default answer. Without a dialog the list is empty.
  const buttons = (): Button[] => {
    const { basicModalProps: basic, componentProps } = dialogs.config ?? {}
    if (componentProps) return answersTo(componentProps as NewFtpDialogProps)
    return [basic?.primaryButton, basic?.secondaryButton, basic?.tertiaryButton].flatMap((button) =>
      button ? [{ name: String(button.content), press: button.onClick }] : [],
    )
  }
  reaction(
    () => dialogs.config,
    (dialog) => {
      // Each change of dialog restarts the count, so a dialog that follows another directly gets
      // the full time too.
      shownFor = 0
      if (!dialog) return
      const { currentFtp, suggestedFtp } = (dialog.componentProps ?? {}) as NewFtpDialogProps
      // The FTP dialog has no title of its own. With 200 W now and 210 W suggested, the line reads
      // "New FTP: 210 W in place of 200 W  [Update]  [Keep Current]".
      const title = dialog.basicModalProps?.title ?? `New FTP: ${suggestedFtp} W in place of ${currentFtp} W`
      const names = buttons().map(({ name }) => `[${name}]`)
      tell([title, ...names, dialog.basicModalProps?.postComponent].filter(Boolean).join('  '))
    },
  )
  reaction(
    () => player.text,
    (text) => text && !text.isInstructionalText && tell(text.text),
  )
  reaction(
    () => player.isShowingSeekDataLossPrompt,
    (isShown) => {
      // The reaction also runs when the question disappears, which needs no answer.
      if (!isShown) return
      tell('The rider agrees to ride over what was recorded')
      player.respondToSeekDataLossPrompt(true)
    },
  )
  // Without a name, presses the first button. A name has to match exactly, otherwise the attempt
  // is only logged.
  const press = (name?: string) => {
    const button = buttons().find((one) => name === undefined || one.name === name)
    if (!button) return log.logWithIndexing(`No dialog has a button "${name}"`)
    tell(`The rider presses "${button.name}"`)
    button.press()
  }
  return {
    player,
    press,
    /** Called once a second: presses the first button of a dialog that has been open for some time. */
    look() {
      // `shownFor` grows only while a dialog is open. With a patience of 5, the first five calls
      // count up to 5 and the sixth presses.
      if (dialogs.isShown && ++shownFor > patience) press()
    },
  }
}

/**
 * "Update" comes first, so a rider who is left to `look` accepts the new FTP.
 */
const answersTo = ({ acceptNewFtp, rejectNewFtp }: NewFtpDialogProps): Button[] => [
  { name: 'Update', press: acceptNewFtp },
  { name: 'Keep Current', press: rejectNewFtp },
]

/** Gives the ride access to the rider's profile. The rider has all roles, such as administrator. */
function membersOf({ rider, members }: RideStore): PlayerMembers {
  // `upsert` gets the whole profile with the changes laid over it, and `updateFtp` takes the same
  // way. Settings, in contrast, are always the defaults.
  const update = async (changes: object) => void (await members.upsert({ ...rider, ...changes }))
  return {
    current: { ...rider, hasRole: () => true } as any,
    update,
    updateFtp: (ftp, ftpSource) => update({ ftp, ftpSource }),
    memberSettingService: { value: (key: keyof typeof memberSettingDefaults) => memberSettingDefaults[key] } as any,
  }
}
