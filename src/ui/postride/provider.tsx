import { observer } from 'mobx-react-lite'
import { createContext, type ReactNode, use, useEffect, useMemo, useState } from 'react'
import { type FinishedRide, type PlayerAfterRide, PostWorkoutFlowViewModel, PostWorkoutServices } from '../../postride/flow'
import { useWorkoutPlayer } from '../player/provider'
import { useService } from '../shell/use-view-model'

const PostWorkoutFlowContext = createContext<PostWorkoutFlowViewModel | null>(null)

/** Returns the view model of the screens after a ride. Throws outside of a `PostWorkoutFlowProvider`. */
export function usePostWorkoutFlow(): PostWorkoutFlowViewModel {
  const flow = use(PostWorkoutFlowContext)
  if (!flow) throw new Error('usePostWorkoutFlow must be used within a PostWorkoutFlowProvider')
  return flow
}

export interface PostWorkoutFlowProviderProps {
  ride: FinishedRide
  /** The player that has shown the ride. Missing when an administrator previews the screens after a ride. Only the first value is used. */
  player?: PlayerAfterRide
  children?: ReactNode
}

/**
 * React context for the screens after a ride: analysis, survey and summary. Their texts use the FTP from before the ride, even if the ride
 * changes it.
 */
export function PostWorkoutFlowProvider({ ride, player, children }: PostWorkoutFlowProviderProps) {
  const services = useService(PostWorkoutServices)
  const { rideGuid, workoutId, progressionId, isIntroRide, isGroupWorkout } = ride
  const [{ ftp, originalFtp }] = useState(ride)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the player is always the same.
  const flow = useMemo(
    () => new PostWorkoutFlowViewModel(services, { ...ride, ftp, originalFtp }, player),
    [services, rideGuid, workoutId, progressionId, isIntroRide, isGroupWorkout],
  )
  useEffect(() => () => flow.dispose(), [flow])
  return <PostWorkoutFlowContext value={flow}>{children}</PostWorkoutFlowContext>
}

/** Connects the player with the screens after its ride: analysis, survey and summary. */
export const PostWorkoutFlowBridge = observer(({ children }: { children?: ReactNode }) => {
  const { controller, state } = useWorkoutPlayer()
  const { rideGuid, workoutId, progressionId, ftp, originalFtp, isIntroRide, isGroupWorkout } = controller
  const [player] = useState<PlayerAfterRide>(() => ({
    whenStored: () => controller.whenStored(),
    toggleMinimalMode: (mode) => controller.toggleMinimalMode(mode),
    setNavigateToRideSummaryAsap: (navigate, showBioMetricsModal) => state.setNavigateToRideSummaryAsap(navigate, showBioMetricsModal),
  }))
  return (
    <PostWorkoutFlowProvider ride={{ rideGuid, workoutId, progressionId, ftp, originalFtp, isIntroRide, isGroupWorkout }} player={player}>
      {children}
    </PostWorkoutFlowProvider>
  )
})
