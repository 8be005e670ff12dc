import { observer } from 'mobx-react-lite'
import { DesktopLinkProvider } from '../../../api/links'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { useCopied } from '../../kit/copied'
import { CheckmarkIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { ScrollBox } from '../../kit/scroll-box'
import { NavigationStore } from '../../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { SidePanelFooter } from '../../kit/side-panel/panel-parts'
import { Heading, HorizontalRule, Label, Paragraph } from '../../kit/text'
import { useService } from '../../shell/use-view-model'
import { inviteMessages } from '../messages'

/** Shows the link and the code with which other riders can join a group workout. */
export const GroupWorkoutInvitePanel = observer(({ roomCode }: { roomCode: string }) => {
  const panels = useService(NavigationStore)
  const links = useService(DesktopLinkProvider)
  return (
    <>
      <SidePanelHeading headline={translate(inviteMessages.title)} collapse />
      <ScrollBox>
        <Content>
          <Heading level={6} tag="h3">
            {translate(inviteMessages.twoWays)}
          </Heading>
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

const CopyButton = observer(({ text, label }: { text: string; label: string }) => {
  const { isCopied, copy } = useCopied(text)
  return (
    <Button variant="secondary" onClick={copy}>
      {isCopied && <CheckmarkIcon />}
      {isCopied ? translate(inviteMessages.copied) : label}
    </Button>
  )
})

const Content = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 16, padding: '24px 20px' })

const Row = kitElement('div')({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 12 })
