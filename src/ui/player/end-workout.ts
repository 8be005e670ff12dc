import { use } from 'react'
import { WindowDisplayMode } from '../../enums/windows'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import { usePostWorkoutFlow } from '../postride/provider'
import { messages } from './messages'
import { useWorkoutPlayer } from './provider'

/** The way back to the screen from which the rider came, in a whole window. */
export function useLeaveForLastScreen() {
  const { goBack } = use(ScreenServicesContext)
  const { controller } = useWorkoutPlayer()
  return () => {
    controller.toggleMinimalMode(WindowDisplayMode.Normal)
    // The dialog in which the rider chose this still closes.
    setTimeout(() => goBack('/calendar'))
  }
}

/** Before the first start nothing ends. */
export const endWorkoutText = ({ stage, isGroupWorkout }: WorkoutPlayerViewModel) =>
  isGroupWorkout ? messages.leaveWorkout : stage === null ? messages.closeWorkout : messages.endWorkout

/** Answers a function that leaves a ride that has ended and is processed. */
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

/** How every button ends a ride, or leaves one that has ended. For observers. */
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
