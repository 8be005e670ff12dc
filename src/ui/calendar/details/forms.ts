import type { PanelContent } from '../../kit/side-panel/navigation-store'
import type { RideDetailViewModel } from './models/ride-detail'

/** The form behind "Edit", in the slide-out. None for what can't be edited yet. */
export const editFormOf = (_model: RideDetailViewModel): PanelContent | null => null

/** The form behind "Schedule". */
export const scheduleFormOf = (_model: RideDetailViewModel): PanelContent | null => null
