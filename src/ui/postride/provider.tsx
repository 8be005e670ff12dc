import { observer } from 'mobx-react-lite'
import { createContext, type ReactNode, use, useEffect, useMemo, useState } from 'react'
import { type FinishedRide, type PlayerAfterRide, PostWorkoutFlowViewModel, PostWorkoutServices } from '../../postride/flow'
import { useWorkoutPlayer } from '../player/provider'
import { useService } from '../shell/use-view-model'

const PostWorkoutFlowContext = createContext<PostWorkoutFlowViewModel | null>(null)

/** Returns the steps after the ride on screen. Throws outside of a `PostWorkoutFlowProvider`. */
export function usePostWorkoutFlow(): PostWorkoutFlowViewModel {
  const flow = use(PostWorkoutFlowContext)
  if (!flow) throw new Error('usePostWorkoutFlow must be used within a PostWorkoutFlowProvider')
  return flow
}

export interface PostWorkoutFlowProviderProps {
  ride: FinishedRide
  /** The player that has shown the ride. It's missing in a preview. Later changes of this property are ignored. */
  player?: PlayerAfterRide
  children?: ReactNode
}

/** Creates the steps after a ride, anew for each ride. They use the FTP from the time of creation, even if the ride changes it. */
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

/** Provides the steps after the ride that the player shows. */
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
