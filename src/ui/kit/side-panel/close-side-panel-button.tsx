import { observer } from 'mobx-react-lite'
import { type MouseEvent, use } from 'react'
import { translate } from '../../../members/locale/catalog'
import { Button, type ButtonProps } from '../buttons'
import { CloseIcon, CollapseIcon } from '../icons/icons'
import { ScreenServicesContext } from '../window-frame/screen-services'
import { messages } from './messages'
import { useSidePanelService } from './side-panel-context'

interface CloseSidePanelButtonProps extends ButtonProps {
  /** Closes only the slide-out, a second panel beside the side panel. */
  collapse?: boolean
}

/** Closes the side panel, unless `onClick` calls `preventDefault`. */
export const CloseSidePanelButton = observer(({ collapse = false, onClick, style, ...props }: CloseSidePanelButtonProps) => {
  const { closeAuxSlideOut, closeSlideOut, leaveSidePanel } = useSidePanelService()
  const { trackClick } = use(ScreenServicesContext)
  const close = (event: MouseEvent<HTMLButtonElement>) => {
    trackClick('close')
    onClick?.(event)
    if (event.defaultPrevented) return
    closeAuxSlideOut()
    if (collapse) closeSlideOut()
    else leaveSidePanel()
  }
  return (
    <Button
      variant="secondary"
      isSquare
      level={collapse ? 'small' : 'medium'}
      aria-label={translate(collapse ? messages.collapse : messages.close)}
      style={{ border: 'none', ...(!collapse && sizeForWetFingers), ...style }}
      {...props}
      onClick={close}
    >
      {collapse ? <CollapseIcon /> : <CloseIcon />}
    </Button>
  )
})

/** Makes the close button larger, as wet fingers miss easily. Its icon stays where it would be in a smaller button. */
const sizeForWetFingers = { minWidth: 44, minHeight: 44, marginInlineEnd: -5 }
