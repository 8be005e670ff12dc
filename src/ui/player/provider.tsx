import { action, makeObservable, observable, observableRef } from 'mobx'
import { createContext, type ReactNode, use, useEffect, useState } from 'react'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'
import type { SurveyData } from '../../postride/flow'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import type { GroupRoom } from './group/room'
import { ShownReadings } from './shown-readings'

/** How far the application has processed a finished ride. Null until the ride is finished. The rider may leave the player at "done". */
export type ProcessingWorkoutState = null | 'in-progress' | 'survey' | 'done'

/** State that the player's screen shares with the screens after a ride, such as the survey. All properties are observable. */
export class WorkoutPlayerScreenState {
  processingWorkoutState: ProcessingWorkoutState = null
  /** The player should close as soon as possible and open the ride's summary. */
  navigateToRideSummaryAsap = false
  /** No FTP could be detected after the ride, because the member's weight or date of birth is invalid. */
  showBioMetricsModal = false
  /** Survey about a group ride, which the member answers when leaving the player. */
  groupSurvey: SurveyData | null = null
  /** An administrator previews what the player shows while a finished ride is processed. */
  debugShowProcessingWorkout = false
  /** An administrator previews the survey after a group ride. */
  debugShowSurvey = false
  /** Shows the code with which others join the group workout. Riders may hide it, so that their camera doesn't film it. */
  showWorkoutCode = true
  hasShownGroupRampTestWelcomeModal = false
  /** The rider has asked to leave the player as soon as the finished ride is processed. */
  userWantsToLeave = false
  /** The rider is leaving the player. Only a failure to leave sets it back to false. */
  isLeaving = false

  constructor(private readonly log: Pick<TaggedLogger, 'logWithoutIndexing'>) {
    makeObservable(this, {
      processingWorkoutState: observable,
      navigateToRideSummaryAsap: observable,
      showBioMetricsModal: observable,
      groupSurvey: observableRef,
      debugShowProcessingWorkout: observable,
      isLeaving: observable,
      setProcessingWorkoutState: action,
      setNavigateToRideSummaryAsap: action,
      setGroupSurvey: action,
      setDebugShowProcessingWorkout: action,
      setLeaving: action,
      debugShowSurvey: observable,
      toggleDebugShowSurvey: action,
      showWorkoutCode: observable,
      setShowWorkoutCode: action,
      userWantsToLeave: observable,
      setUserWantsToLeave: action,
    })
  }

  setProcessingWorkoutState(state: ProcessingWorkoutState) {
    this.log.logWithoutIndexing(`Setting ProcessingWorkoutState to ${state}`)
    this.processingWorkoutState = state
  }

  setNavigateToRideSummaryAsap(navigate: boolean, showBioMetricsModal = false) {
    this.navigateToRideSummaryAsap = navigate
    this.showBioMetricsModal = showBioMetricsModal
  }

  setGroupSurvey(survey: SurveyData) {
    this.groupSurvey = survey
    this.setProcessingWorkoutState('survey')
  }

  setDebugShowProcessingWorkout(isShown: boolean) {
    this.debugShowProcessingWorkout = isShown
  }

  toggleDebugShowSurvey() {
    this.debugShowSurvey = !this.debugShowSurvey
  }

  setShowWorkoutCode(isShown: boolean) {
    this.showWorkoutCode = isShown
  }

  setUserWantsToLeave(wantsToLeave: boolean) {
    this.userWantsToLeave = wantsToLeave
  }

  /** Calls `leave`, which closes the player, unless that was already called. After a failure the rider can try again. */
  async claimLeave(leave: () => unknown): Promise<void> {
    if (this.isLeaving) return
    this.setLeaving(true)
    try {
      await leave()
    } catch (error) {
      this.setLeaving(false)
      throw error
    }
  }

  setLeaving(isLeaving: boolean) {
    this.isLeaving = isLeaving
  }
}

export interface WorkoutPlayerContextValue {
  readonly controller: WorkoutPlayerViewModel
  readonly state: WorkoutPlayerScreenState
  readonly readings: ShownReadings
  /** The room of a group workout. */
  readonly groupNetworkManager?: GroupRoom
}

interface WorkoutPlayerProviderProps extends Pick<WorkoutPlayerContextValue, 'controller' | 'groupNetworkManager'> {
  children?: ReactNode
}

const WorkoutPlayerContext = createContext<WorkoutPlayerContextValue | null>(null)

/** Returns the ride that the player shows. Throws outside of a `WorkoutPlayerProvider`. */
export function useWorkoutPlayer(): WorkoutPlayerContextValue {
  const player = use(WorkoutPlayerContext)
  if (!player) throw new Error('useWorkoutPlayer must be used within a WorkoutPlayerProvider')
  return player
}

/** React context with the ride that the player shows. Pass the ride's id as `key`: another ride needs a new provider. */
export function WorkoutPlayerProvider({ controller, groupNetworkManager, children }: WorkoutPlayerProviderProps) {
  const { logger } = use(ScreenServicesContext)
  const [value] = useState(() => ({
    controller,
    groupNetworkManager,
    state: new WorkoutPlayerScreenState(logger('WorkoutPlayerProvider')),
    readings: new ShownReadings(controller),
  }))
  useEffect(value.readings.follow, [])
  return <WorkoutPlayerContext value={value}>{children}</WorkoutPlayerContext>
}
