import { Activity } from '../../../domain/activities/activity'
import { type NavigationStore, type PanelContent, SidePanelRegistryName } from '../../kit/side-panel/navigation-store'
import type { DetailsItem } from './models/factory'

export type { DetailsItem } from './models/factory'

export interface DetailsOptions {
  panels: NavigationStore
  /** The panel to which the member returns after closing the details. */
  back?: PanelContent
  /** Shows the details without any actions, as during a ride. */
  isReadOnly?: boolean
}

/** Opens the details of any item. All cards, lists and panels use it, so it imports the panels only when they are needed. */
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
