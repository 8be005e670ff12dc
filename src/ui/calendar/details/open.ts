import { Activity } from '../../../domain/activities/activity'
import { type NavigationStore, type PanelContent, SidePanelRegistryName } from '../../kit/side-panel/navigation-store'
import type { DetailsItem } from './models/factory'

export type { DetailsItem } from './models/factory'

export interface DetailsOptions {
  panels: NavigationStore
  /** What the member sees again who closes the details. */
  back?: PanelContent
  /** During a ride the member only reads. */
  isReadOnly?: boolean
}

/** The one way to the details of anything. Cards, lists and panels lead to each other, so the panels are loaded when first asked for. */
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
