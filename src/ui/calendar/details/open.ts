import { type NavigationStore, type PanelContent, SidePanelRegistryName } from '../../kit/side-panel/navigation-store'
import type { DetailsItem } from './models/factory'

export type { DetailsItem } from './models/factory'

export interface DetailsOptions {
  panels: NavigationStore
  /** What the member sees again who closes the details. */
  back?: PanelContent
}

/** The one way to the details of anything. Cards, lists and panels lead to each other, so the panels are loaded when first asked for. */
export async function openDetails(item: DetailsItem, { panels, back }: DetailsOptions) {
  const { ActivityDetailsPanel } = await import('./panel')
  panels.openSidePanel(ActivityDetailsPanel, { item }, { size: 'large', registryName: SidePanelRegistryName.WorkoutDetails, back })
}
