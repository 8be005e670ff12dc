import { observer } from 'mobx-react-lite'
import { OpenType } from '../../../enums/planning'
import { type NavigationStore, SidePanelRegistryName } from '../../kit/side-panel/navigation-store'
import { useSidePanelService } from '../../kit/side-panel/side-panel-context'
import { AlternatesGuide } from './alternates-guide'
import { GroupWorkoutTour } from './group-workout-tour'

/** Introduces members to what they see for the first time. The settings cover all that there is to point at. */
export const GuideHost = observer(({ isSettingsOpen = false }: { isSettingsOpen?: boolean }) => {
  const panel = useSidePanelService()
  if (isSettingsOpen) return null
  return showsWorkout(panel) ? <AlternatesGuide /> : <GroupWorkoutTour />
})

/** Rides without a workout have no alternates. */
function showsWorkout({ showSidePanel, getSnapshot }: NavigationStore) {
  const { sidePanel, slideOut } = getSnapshot()
  const isWorkout = ({ config, props }: typeof sidePanel) =>
    config?.registryName === SidePanelRegistryName.WorkoutDetails && (props?.item?.openType ?? OpenType.None) === OpenType.None
  return showSidePanel && [sidePanel, slideOut].some(isWorkout)
}
