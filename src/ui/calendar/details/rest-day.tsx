import { observer } from 'mobx-react-lite'
import { DesktopLinkProvider } from '../../../api/links'
import { ActivityType } from '../../../enums/activity'
import { RecommendationReason } from '../../../enums/planning'
import { translate } from '../../../members/locale/catalog'
import { activityTypeDisplayName } from '../../kit/activity-types'
import { Button } from '../../kit/buttons'
import { ExternalLinkIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { openExternalUrl } from '../../kit/links'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { Paragraph } from '../../kit/text'
import { useService } from '../../shell/use-view-model'
import { redDay } from '../messages'
import type { RideDetailViewModel } from './models/ride-detail'
import { ActivityStatusSummary } from './sections/status'

/** Details panel of a rest day on the calendar. If the day was recommended because the member is tired, it explains that. */
export const RestDay = observer(({ model }: { model: RideDetailViewModel }) => {
  const links = useService(DesktopLinkProvider)
  return (
    <>
      <SidePanelHeading headline={activityTypeDisplayName(ActivityType.Rest)} />
      <Body>
        <ActivityStatusSummary model={model} />
        {model.plannedActivity?.recommendationReason === RecommendationReason.RedDayRest && (
          <>
            <Paragraph>{translate(redDay.text)}</Paragraph>
            <Button variant="secondary" onClick={() => openExternalUrl(links.redDayAlertLearnMore())}>
              {translate(redDay.learnMore)}
              <ExternalLinkIcon />
            </Button>
          </>
        )}
      </Body>
    </>
  )
})

const Body = kitElement('div')({ display: 'grid', flex: 1, alignContent: 'start', justifyItems: 'start', gap: 20, padding: 24 })
