import { observer } from 'mobx-react-lite'
import { type ReactNode, use, useEffect, useState } from 'react'
import { DomainDbContext } from '../../../../domain/context'
import type { SensorType } from '../../../../enums/devices'
import { translate } from '../../../../members/locale/catalog'
import { FormattedText } from '../../../kit/formatted-text'
import { sensorTypeIcons } from '../../../kit/icons/device-icons'
import { kitElement } from '../../../kit/kit-element'
import { ScrollBox } from '../../../kit/scroll-box'
import type { PanelContent } from '../../../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../../../kit/side-panel/panel-heading'
import { LoadingSpinner } from '../../../kit/spinner'
import { Heading, HorizontalRule, Paragraph } from '../../../kit/text'
import { ScreenServicesContext } from '../../../kit/window-frame/screen-services'
import { useService } from '../../../shell/use-view-model'
import { BackFooter } from './back-footer'
import { messages } from './messages'

interface DeviceHelpTextProps {
  sensorType: SensorType
  /** Name of the device, or of its type if the help is about all devices of that type. */
  name: string
  subject: string
  /** Id of the help text. Null if there's none, undefined while it's being looked up. */
  textId: number | null | undefined
  /** Content below the text. */
  children?: ReactNode
  back?: PanelContent
}

/** Help text about a device. Shown in a large side panel. */
export const DeviceHelpText = observer(({ sensorType, name, subject, textId, children, back }: DeviceHelpTextProps) => {
  const html = useText(textId)
  return (
    <>
      <SidePanelHeading headline={translate(messages.deviceHelp)} icon={sensorTypeIcons[sensorType]} automationId="deviceHeader" />
      <Scrolling>
        <div>
          <Heading level={4} tag="h3" data-testid="deviceTitle">
            {name}
          </Heading>
          <Paragraph level="small">{subject}</Paragraph>
        </div>
        <HorizontalRule />
        {html === undefined && <LoadingSpinner />}
        {html === '' && <Paragraph data-testid="bestPracticesEmptyText">{translate(messages.noContent)}</Paragraph>}
        {html && <FormattedText html={html} data-testid="bestPracticesText" />}
        {children}
      </Scrolling>
      {back && <BackFooter back={back} />}
    </>
  )
})

/** Returns the HTML of a help text: "" if there's none, undefined while it's loading. */
function useText(id: number | null | undefined): string | undefined {
  const { logger } = use(ScreenServicesContext)
  const db = useService(DomainDbContext)
  const [found, setFound] = useState<{ id: number; html: string }>()
  useEffect(() => {
    if (typeof id !== 'number') return
    let isWanted = true
    const show = (html = '') => isWanted && setFound({ id, html })
    db.dynamicContents.get(id).then(
      (row) => show(row?.content ?? ''),
      (error) => {
        logger('DeviceHelp').logWithIndexing(`Help text ${id} can't be read:`, error)
        show()
      },
    )
    return () => {
      isWanted = false
    }
  }, [db, id, logger])
  if (id === null) return ''
  return found?.id === id ? found?.html : undefined
}

/** Middle part of a side panel. It scrolls between the heading and the lower end. */
export const Scrolling = ({ children }: { children?: ReactNode }) => (
  <Middle>
    <ScrollBox level="secondary">
      <Content>{children}</Content>
    </ScrollBox>
  </Middle>
)

const Middle = kitElement('div')({ flex: 1, minHeight: 0 })

const Content = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 16, padding: 20 })
