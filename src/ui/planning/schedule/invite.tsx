import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { DesktopLinkProvider } from '../../../api/links'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { CheckmarkIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { ScrollBox } from '../../kit/scroll-box'
import { NavigationStore } from '../../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { SidePanelFooter } from '../../kit/side-panel/panel-parts'
import { Heading, HorizontalRule, Label, Paragraph } from '../../kit/text'
import { useService } from '../../shell/use-view-model'
import { inviteMessages } from '../messages'

/** Gives the member what others need to join a group workout. */
export const GroupWorkoutInvitePanel = observer(({ roomCode }: { roomCode: string }) => {
  const panels = useService(NavigationStore)
  const links = useService(DesktopLinkProvider)
  return (
    <>
      <SidePanelHeading headline={translate(inviteMessages.title)} collapse />
      <ScrollBox>
        <Content>
          <Heading level={6}>{translate(inviteMessages.twoWays)}</Heading>
          <Paragraph level="small">{translate(inviteMessages.explanation)}</Paragraph>
          <HorizontalRule />
          <Row>
            <Paragraph weight="semibold">{translate(inviteMessages.link)}</Paragraph>
            <CopyButton text={links.rsvpUrl(roomCode)} label={translate(inviteMessages.copyLink)} />
          </Row>
          <HorizontalRule />
          <Row>
            <Paragraph weight="semibold">{translate(inviteMessages.shareCode)}</Paragraph>
            <CopyButton text={roomCode} label={translate(inviteMessages.copyCode)} />
          </Row>
          <div>
            <Label>{translate(inviteMessages.code)}</Label>
            <Paragraph level="large" weight="bold" style={{ overflowWrap: 'anywhere', userSelect: 'text' }}>
              {roomCode}
            </Paragraph>
          </div>
        </Content>
      </ScrollBox>
      <SidePanelFooter>
        <Button variant="secondary" onClick={panels.closeSlideOut}>
          {translate(inviteMessages.close)}
        </Button>
      </SidePanelFooter>
    </>
  )
})

/** Says for three seconds that the text is on the clipboard. */
const CopyButton = observer(({ text, label }: { text: string; label: string }) => {
  /** Counts the clicks, of which each one begins the time anew. */
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (copies === 0) return
    const timer = setTimeout(() => setCopies(0), 3000)
    return () => clearTimeout(timer)
  }, [copies])
  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setCopies((count) => count + 1),
      (error) => console.error("The system doesn't give its clipboard:", error),
    )
  return (
    <Button variant="secondary" onClick={copy}>
      {copies > 0 && <CheckmarkIcon />}
      {copies > 0 ? translate(inviteMessages.copied) : label}
    </Button>
  )
})

const Content = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 16, padding: '24px 20px' })

const Row = kitElement('div')({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 12 })
