import { observer } from 'mobx-react-lite'
import { useId, useState } from 'react'
import { RecurrenceEditScope } from '../../../enums/calendar'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { Radio, RadioGroup } from '../../kit/fields/radio'
import { kitElement } from '../../kit/kit-element'
import { SidePanelModalFrame } from '../../kit/side-panel/panel-parts'
import { Heading } from '../../kit/text'
import { repeatMessages } from '../messages'
import { Answers } from './answers'

/** Which days of a repeating activity a change applies to: only one day, or this day and all later ones. */
export type EditScope = RecurrenceEditScope.ThisOnly | RecurrenceEditScope.ThisAndFuture

interface RecurringEditConfirmationProps {
  onSave?: (scope: EditScope) => void
  onBack?: () => void
  headline?: string
  saveLabel?: string
  backLabel?: string
  saveDisabled?: boolean
  /** True if the question is shown in a dialog instead of over the side panel. */
  isModal?: boolean
}

const scopes: readonly [EditScope, string][] = [
  [RecurrenceEditScope.ThisOnly, repeatMessages.thisOnly],
  [RecurrenceEditScope.ThisAndFuture, repeatMessages.thisAndFuture],
]

/** Asks the member whether a change applies to one day of a repeating activity, or to this day and all later ones. */
export const RecurringEditConfirmation = observer(function RecurringEditConfirmation({
  onSave = () => {},
  onBack = () => {},
  headline = translate(repeatMessages.editRepeating),
  saveLabel = translate(repeatMessages.save),
  backLabel = translate(repeatMessages.cancel),
  saveDisabled = false,
  isModal = false,
}: RecurringEditConfirmationProps) {
  const [chosen, choose] = useState<EditScope>(RecurrenceEditScope.ThisOnly)
  const headingId = useId()
  const content = (
    <>
      <Heading id={headingId} level={isModal ? 5 : 6} tag={isModal ? 'h1' : 'h3'}>
        {headline}
      </Heading>
      <Scopes aria-labelledby={headingId}>
        {scopes.map(([scope, label], index) => (
          <Radio
            key={scope}
            label={translate(label)}
            verticalAlignment="top"
            isChecked={scope === chosen}
            onChange={() => choose(scope)}
            ref={index === 0 ? focusOnce : undefined}
          />
        ))}
      </Scopes>
      <Answers>
        <Button variant="secondary" onClick={onBack}>
          {backLabel}
        </Button>
        <Button disabled={saveDisabled} onClick={() => onSave(chosen)}>
          {saveLabel}
        </Button>
      </Answers>
    </>
  )
  return isModal ? <Bare>{content}</Bare> : <SidePanelModalFrame close={onBack}>{content}</SidePanelModalFrame>
})

const focusOnce = (input: HTMLInputElement | null) => input?.focus()

const Scopes = kitElement(RadioGroup)({ width: 'fit-content', margin: '8px auto 16px', textAlign: 'start' })

const Bare = kitElement('div')({ padding: 40, textAlign: 'center' })
