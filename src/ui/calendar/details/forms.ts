import { type PanelConfig, type PanelContent, SidePanelRegistryName } from '../../kit/side-panel/navigation-store'
import { EditCompletedRideForm } from './edit'
import type { RideDetailViewModel } from './models/ride-detail'

/** Forms stand beside the details, in the slide-out. */
export const formPlace: PanelConfig = { slideOutSide: 'left', size: 'medium', registryName: SidePanelRegistryName.WorkoutFormEdit }

/** The form behind "Edit", in the slide-out. None for what can't be edited yet. */
export const editFormOf = ({ workoutRecord }: RideDetailViewModel): PanelContent | null =>
  workoutRecord && { component: EditCompletedRideForm, props: { workoutRecord } }

/** The form behind "Schedule". */
export const scheduleFormOf = (_model: RideDetailViewModel): PanelContent | null => null
