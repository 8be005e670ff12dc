/*
 * Reopens the previous panel from the component, props and config that the caller passes in as
 * `back`. No history is consulted, so a panel that wants a way back has to be given that content
 * when it's opened.
 */
import { observer } from 'mobx-react-lite'
import { use } from 'react'
import { translate } from '../../../../members/locale/catalog'
import { Button } from '../../../kit/buttons'
import type { PanelContent } from '../../../kit/side-panel/navigation-store'
import { SidePanelFooter } from '../../../kit/side-panel/panel-parts'
import { useSidePanelService } from '../../../kit/side-panel/side-panel-context'
import { ScreenServicesContext } from '../../../kit/window-frame/screen-services'
import { messages } from './messages'

/** Lower end of a side panel, with a button that goes back to the previous panel. */
export const BackFooter = observer(({ back }: { back: PanelContent }) => {
  const { trackClick } = use(ScreenServicesContext)
  const { openSidePanel } = useSidePanelService()
  // Reports the click first, then opens the panel. `void` drops the result of opening, so nothing
  // here waits for it.
  const goBack = () => {
    trackClick('back')
    void openSidePanel(back.component, back.props, back.config)
  }
  return (
    <SidePanelFooter>
      <Button variant="secondary" data-testid="backButton" onClick={goBack} style={{ minHeight: 44 }}>
        {translate(messages.back)}
      </Button>
    </SidePanelFooter>
  )
})
