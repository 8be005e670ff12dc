import { type PanelConfig, type PanelContent, SidePanelRegistryName } from '../../kit/side-panel/navigation-store'
import { EditCompletedRideForm } from './edit'
import { ActivityViewModel } from './models/ride'
import type { RideDetailViewModel } from './models/ride-detail'
import { PostRideSurveySection } from './survey'

/** Forms stand beside the details, in the slide-out. */
export const formPlace: PanelConfig = { slideOutSide: 'left', size: 'medium', registryName: SidePanelRegistryName.WorkoutFormEdit }

/** The form behind "Edit", in the slide-out. None for what can't be edited yet. */
export const editFormOf = ({ workoutRecord }: RideDetailViewModel): PanelContent | null =>
  workoutRecord && { component: EditCompletedRideForm, props: { workoutRecord } }

/** The form behind "Schedule". */
export const scheduleFormOf = (_model: RideDetailViewModel): PanelContent | null => null

/** What the member says of a ride. None once it's too late. */
export const surveyOf = (model: RideDetailViewModel): PanelContent | null =>
  model instanceof ActivityViewModel && model.canEditSurvey ? { component: PostRideSurveySection, props: { ride: model } } : null
