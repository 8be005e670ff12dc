import { observer } from 'mobx-react-lite'
import { OpenType } from '../../../enums/planning'
import { type NavigationStore, SidePanelRegistryName } from '../../kit/side-panel/navigation-store'
import { useSidePanelService } from '../../kit/side-panel/side-panel-context'
import { AlternatesGuide } from './alternates-guide'
import { GroupWorkoutTour } from './group-workout-tour'

/** Shows guides for features that a member sees for the first time. Hidden while the settings cover their targets. */
export const GuideHost = observer(({ isSettingsOpen = false }: { isSettingsOpen?: boolean }) => {
  const panel = useSidePanelService()
  if (isSettingsOpen) return null
  return showsWorkout(panel) ? <AlternatesGuide /> : <GroupWorkoutTour />
})

/** Whether a workout's details are open. Rides without a workout have no alternates. */
function showsWorkout({ showSidePanel, getSnapshot }: NavigationStore) {
  const { sidePanel, slideOut } = getSnapshot()
  const isWorkout = ({ config, props }: typeof sidePanel) =>
    config?.registryName === SidePanelRegistryName.WorkoutDetails && (props?.item?.openType ?? OpenType.None) === OpenType.None
  return showSidePanel && [sidePanel, slideOut].some(isWorkout)
}
