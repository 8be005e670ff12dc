import { observer } from 'mobx-react-lite'
import { useId } from 'react'
import { translate } from '../../members/locale/catalog'
import type { NoPowerCardProps } from '../../player/bottom-sheet'
import { Button } from '../kit/buttons'
import { ArrowTailRightIcon, CloseIcon, WarningIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { Heading, Paragraph } from '../kit/text'
import { colorPalette } from '../kit/tokens'
import { messages } from './messages'

/** Warns the rider that no device measures power, above the button that opens the devices page. */
export const NoPowerCard = observer(({ title, text, primaryActionText, primaryAction, secondaryAction }: NoPowerCardProps) => {
  const id = useId()
  return (
    <Card role="alertdialog" aria-labelledby={id}>
      <CloseCard isSquare variant="secondary" level="large" aria-label={translate(messages.close)} onClick={secondaryAction}>
        <CloseIcon />
      </CloseCard>
      <Title>
        <WarningIcon size={32} color="errorDark" />
        <Heading id={id} level={5} tag="h2" data-testid="noPowerMessage">
          {title}
        </Heading>
      </Title>
      <Paragraph>{text}</Paragraph>
      <Lead variant="secondary" level="large" onClick={primaryAction}>
        {primaryActionText}
        <ArrowTailRightIcon />
      </Lead>
    </Card>
  )
})

const Card = kitElement('div')({
  position: 'absolute',
  zIndex: 2,
  bottom: 'calc(100% + 8px)',
  insetInlineStart: 0,
  display: 'grid',
  justifyItems: 'start',
  gap: 12,
  boxSizing: 'border-box',
  width: 400,
  padding: 24,
  borderRadius: 4,
  background: colorPalette.grey4,
  boxShadow: '0 4px 16px rgba(0,0,0,0.6)',
})

const CloseCard = kitElement(Button)({ position: 'absolute', top: 8, insetInlineEnd: 8, border: 'none' })

const Title = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 12, paddingInlineEnd: 40 })

const Lead = kitElement(Button)({ border: 'none', paddingInline: 0 })
