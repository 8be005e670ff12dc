import { action, makeObservable, observable, observableRef } from 'mobx'
import { createContext, type ReactNode, use, useEffect, useState } from 'react'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'
import type { SurveyData } from '../../postride/flow'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import type { GroupRoom } from './group/room'
import { ShownReadings } from './shown-readings'

/** How far the steps after a ride are. Null until it's finished; "done" lets the rider leave. */
export type ProcessingWorkoutState = null | 'in-progress' | 'survey' | 'done'

/** What the player's screen shares with those that follow a ride. All of it can be followed. */
export class WorkoutPlayerScreenState {
  processingWorkoutState: ProcessingWorkoutState = null
  /** The way out is to be taken now. */
  navigateToRideSummaryAsap = false
  /** The summary has found values of the rider that can't be right. */
  showBioMetricsModal = false
  /** Of a group, whose members answer when they leave. */
  groupSurvey: SurveyData | null = null
  /** An administrator looks at the view of a ride that is being processed. */
  debugShowProcessingWorkout = false
  /** An administrator tries the survey of a group. */
  debugShowSurvey = false
  /** Of a group's room. Who films themselves may hide it. */
  showWorkoutCode = true
  hasShownGroupRampTestWelcomeModal = false
  /** The player is to be left as soon as the ride is processed. */
  userWantsToLeave = false
  /** The rider is on the way out, once and for all unless that fails. */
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

  /** Runs this unless somebody is leaving or has left. After a failure the rider can try again. */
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
  /** In a group. */
  readonly groupNetworkManager?: GroupRoom
}

interface WorkoutPlayerProviderProps extends Pick<WorkoutPlayerContextValue, 'controller' | 'groupNetworkManager'> {
  children?: ReactNode
}

const WorkoutPlayerContext = createContext<WorkoutPlayerContextValue | null>(null)

/** Of the ride on screen. */
export function useWorkoutPlayer(): WorkoutPlayerContextValue {
  const player = use(WorkoutPlayerContext)
  if (!player) throw new Error('useWorkoutPlayer must be used within a WorkoutPlayerProvider')
  return player
}

/** Another ride needs another provider: give it the ride's id as its key. */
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
