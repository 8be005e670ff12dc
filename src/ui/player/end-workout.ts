import { use } from 'react'
import { WindowDisplayMode } from '../../enums/windows'
import { PlayerStage } from '../../player/commands'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import { usePostWorkoutFlow } from '../postride/provider'
import { NavigationHistory } from '../shell/navigation-history'
import { useServices } from '../shell/use-view-model'
import { messages } from './messages'
import { useWorkoutPlayer } from './provider'

/** Returns a function that gives the window its normal size and goes back to the screen from which the rider has opened the player. */
export function useLeaveForLastScreen() {
  const { goBack } = use(ScreenServicesContext)
  const { controller } = useWorkoutPlayer()
  const services = useServices()
  return () => {
    controller.toggleMinimalMode(WindowDisplayMode.Normal)
    // The rider may have chosen to leave in a dialog. It closes first, and the screen changes after that.
    setTimeout(() => {
      // The calendar's address may name the resumed ride, so that its details open there. A discarded ride can't be opened any more.
      if (controller.isResumedRide && controller.stage === PlayerStage.Discarded) services.get(NavigationHistory).dropLastQuery()
      goBack('/calendar')
    })
  }
}

/** Returns the text of the button that leaves the ride. Before the start it says "close", as there's nothing to end yet. */
export const endWorkoutText = ({ stage, isGroupWorkout }: WorkoutPlayerViewModel) =>
  isGroupWorkout ? messages.leaveWorkout : stage === null ? messages.closeWorkout : messages.endWorkout

/** Returns a function that leaves a finished ride, once the survey and the other screens after it allow that. */
export function useLeaveCompletedRide() {
  const { controller, state, groupNetworkManager: room } = useWorkoutPlayer()
  const flow = usePostWorkoutFlow()
  return () =>
    state.claimLeave(() => {
      if (room && controller.isGroupWorkout) {
        const { microphone, webcam } = room.mediaDeviceHandler
        void microphone.turnOff()
        void webcam.turnOff()
      }
      const left = flow.leaveCompletedRide()
      if (left.kind === 'nativeSurvey') state.setGroupSurvey(left.survey)
      else if (left.kind === 'rideSummary') state.setNavigateToRideSummaryAsap(true, state.showBioMetricsModal)
    })
}

/** Returns label and click handler for the buttons that end a ride or leave a finished one. Call it in observers only. */
export function useEndWorkout() {
  const { trackClick } = use(ScreenServicesContext)
  const { controller, state } = useWorkoutPlayer()
  const leaveCompletedRide = useLeaveCompletedRide()
  const navigateAway = useLeaveForLastScreen()
  const { processingWorkoutState, isLeaving } = state
  const onEndWorkoutClick = async () => {
    if (processingWorkoutState === 'done') {
      await leaveCompletedRide()
    } else if (processingWorkoutState === null) {
      controller.onEndWorkoutClick({
        navigateAway,
        onSaved: () => state.setUserWantsToLeave(true),
        saveClickEvent: () => trackClick('save_and_close'),
        discardClickEvent: () => trackClick('discard_and_close'),
      })
    }
  }
  return { onEndWorkoutClick, isExitDisabled: processingWorkoutState === 'in-progress' || processingWorkoutState === 'survey' || isLeaving }
}
