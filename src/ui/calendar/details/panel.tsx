import { observer } from 'mobx-react-lite'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import type { DetailsItem } from './open'

/** All about one workout, planned activity or ride, and what can be done with it. */
export const ActivityDetailsPanel = observer(({ item }: { item: DetailsItem }) => <SidePanelHeading headline={item.name} />)
