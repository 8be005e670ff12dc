import { observer } from 'mobx-react-lite'
import { OpenType } from '../../../enums/planning'
import { type NavigationStore, SidePanelRegistryName } from '../../kit/side-panel/navigation-store'
import { useSidePanelService } from '../../kit/side-panel/side-panel-context'
import { AlternatesGuide } from './alternates-guide'
import { GroupWorkoutTour } from './group-workout-tour'

/**
 * Shows the tours and hints that explain a feature to members who see it for the first time. Hidden while the settings cover the window.
 */
export const GuideHost = observer(({ isSettingsOpen = false }: { isSettingsOpen?: boolean }) => {
  const panel = useSidePanelService()
  if (isSettingsOpen) return null
  return showsWorkout(panel) ? <AlternatesGuide /> : <GroupWorkoutTour />
})

/**
 * Whether the side panel shows the details of a workout. Rides without a workout don't count, as there are no similar workouts to point at.
 */
function showsWorkout({ showSidePanel, getSnapshot }: NavigationStore) {
  const { sidePanel, slideOut } = getSnapshot()
  const isWorkout = ({ config, props }: typeof sidePanel) =>
    config?.registryName === SidePanelRegistryName.WorkoutDetails && (props?.item?.openType ?? OpenType.None) === OpenType.None
  return showSidePanel && [sidePanel, slideOut].some(isWorkout)
}
