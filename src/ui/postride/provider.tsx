import { observer } from 'mobx-react-lite'
import { createContext, type ReactNode, use, useEffect, useMemo, useState } from 'react'
import { type FinishedRide, type PlayerAfterRide, PostWorkoutFlowViewModel, PostWorkoutServices } from '../../postride/flow'
import { useWorkoutPlayer } from '../player/provider'
import { useService } from '../shell/use-view-model'

const PostWorkoutFlowContext = createContext<PostWorkoutFlowViewModel | null>(null)

/** Of the ride on screen. */
export function usePostWorkoutFlow(): PostWorkoutFlowViewModel {
  const flow = use(PostWorkoutFlowContext)
  if (!flow) throw new Error('usePostWorkoutFlow must be used within a PostWorkoutFlowProvider')
  return flow
}

export interface PostWorkoutFlowProviderProps {
  ride: FinishedRide
  /** Missing in a preview. The first one counts. */
  player?: PlayerAfterRide
  children?: ReactNode
}

/** Gives each ride its steps. The FTP is that of the beginning, whatever the ride does to it. */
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

/** For the player's ride. */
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
