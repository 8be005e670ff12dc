import { Activity } from '../../../domain/activities/activity'
import { type NavigationStore, type PanelContent, SidePanelRegistryName } from '../../kit/side-panel/navigation-store'
import type { DetailsItem } from './models/factory'

export type { DetailsItem } from './models/factory'

export interface DetailsOptions {
  panels: NavigationStore
  /** The panel to which the member returns when they close the details. */
  back?: PanelContent
  /** Shows the details without buttons for actions, as during a ride. */
  isReadOnly?: boolean
}

/**
 * Opens the details panel of a workout, ride or other activity. All cards and lists use this function, so the code of the panels is loaded
 * only when it's needed.
 */
export async function openDetails(item: DetailsItem, { panels, back, isReadOnly }: DetailsOptions) {
  if (item instanceof Activity) {
    const { ActivityDetails } = await import('./activity-panel')
    return panels.openSidePanel(ActivityDetails, { item }, { size: 'large', registryName: SidePanelRegistryName.ActivityDetails, back })
  }
  const { ActivityDetailsPanel } = await import('./panel')
  panels.openSidePanel(
    ActivityDetailsPanel,
    { item, isReadOnly },
    { size: 'large', registryName: SidePanelRegistryName.WorkoutDetails, back },
  )
}
