import { observer } from 'mobx-react-lite'
import { MemberRole } from '../../enums/member'
import { translate } from '../../members/locale/catalog'
import { Button } from '../kit/buttons'
import { CheckCircleIcon, ExternalLinkIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { ExternalLink } from '../kit/links'
import { Heading, Paragraph } from '../kit/text'
import { RoleGate } from '../shell/hooks'
import { messages } from './messages'

export interface WorkoutCompletePanelProps {
  closeClick: () => void
  /** What may help the next time. Administrators see it so far. */
  ctaDesc?: string
  ctaLinkText?: string
  ctaLink?: string
}

/** The last that a rider sees of a ride. */
export const WorkoutCompletePanel = observer(({ closeClick, ctaDesc, ctaLinkText, ctaLink }: WorkoutCompletePanelProps) => (
  <Column>
    <CheckCircleIcon size={72} color="green3" />
    <Heading level={2} tag="h1">
      {translate(messages.workoutComplete)}
    </Heading>
    {ctaLink && (
      <RoleGate roles={MemberRole.Admin}>
        <Paragraph>{ctaDesc}</Paragraph>
        <ExternalLink href={ctaLink}>
          {ctaLinkText} <ExternalLinkIcon size={14} />
        </ExternalLink>
      </RoleGate>
    )}
    <Button variant="secondary" level="large" stretch="wide" onClick={closeClick}>
      {translate(messages.continue)}
    </Button>
  </Column>
))

const Column = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 24,
  textAlign: 'center',
})
