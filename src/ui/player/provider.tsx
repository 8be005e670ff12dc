import { action, makeObservable, observable, observableRef } from 'mobx'
import { createContext, type ReactNode, use, useEffect, useState } from 'react'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'
import type { SurveyData } from '../../postride/flow'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import type { GroupRoom } from './group/room'
import { ShownReadings } from './shown-readings'

/** Progress of the steps after a ride. Null until the ride is finished; "done" lets the rider leave. */
export type ProcessingWorkoutState = null | 'in-progress' | 'survey' | 'done'

/** State that the player's screen shares with the steps after a ride. All properties are observable. */
export class WorkoutPlayerScreenState {
  processingWorkoutState: ProcessingWorkoutState = null
  /** The player should open the ride's summary as soon as possible. */
  navigateToRideSummaryAsap = false
  /** The steps after the ride have found an invalid weight or date of birth. */
  showBioMetricsModal = false
  /** Survey of a group workout, which members answer when they leave. */
  groupSurvey: SurveyData | null = null
  /** An administrator previews the view of a ride that is being processed. */
  debugShowProcessingWorkout = false
  /** An administrator previews the survey of a group workout. */
  debugShowSurvey = false
  /** Shows the code of the group's room. Riders may hide it from their camera. */
  showWorkoutCode = true
  hasShownGroupRampTestWelcomeModal = false
  /** The rider wants to leave the player as soon as the ride is processed. */
  userWantsToLeave = false
  /** The rider is leaving the player. Reset to false only if leaving fails. */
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

  /** Calls `leave` unless the rider is already leaving or has left. After a failure the rider can try again. */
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

/** Returns the ride on screen. Throws outside of a `WorkoutPlayerProvider`. */
export function useWorkoutPlayer(): WorkoutPlayerContextValue {
  const player = use(WorkoutPlayerContext)
  if (!player) throw new Error('useWorkoutPlayer must be used within a WorkoutPlayerProvider')
  return player
}

/** Provides a ride to the player's screen. Pass the ride's id as `key`: another ride needs a new provider. */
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
