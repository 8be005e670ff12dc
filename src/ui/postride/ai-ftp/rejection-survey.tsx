import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { translate } from '../../../members/locale/catalog'
import { AiFtpRejectionAnswer, type AiFtpRejectionSurveyViewModel } from '../../../postride/ai-ftp/steps'
import { Button } from '../../kit/buttons'
import { Textarea } from '../../kit/fields/text-area'
import { kitElement } from '../../kit/kit-element'
import { runIfOnline } from '../../shell/online/when-online'
import { SurveyOptionButton } from '../survey-pieces'
import { ButtonRow, FailureNote, StepPage, Text } from './frame'
import { messages, rejectionAnswers } from './messages'

const { AiFtpTooHigh, AiFtpTooLow, TooCloseToCurrent, Curious, Other } = AiFtpRejectionAnswer

const options: [id: keyof typeof rejectionAnswers, AiFtpRejectionAnswer][] = [
  ['aiFtpTooHigh', AiFtpTooHigh],
  ['aiFtpTooLow', AiFtpTooLow],
  ['tooCloseToCurrent', TooCloseToCurrent],
  ['curious', Curious],
  ['other', Other],
]

/** Asks the member why they refuse the detected FTP. */
export const AiFtpRejectionSurveyScreen = observer(({ viewModel }: { viewModel: AiFtpRejectionSurveyViewModel }) => {
  const [answer, setAnswer] = useState<AiFtpRejectionAnswer>()
  const [text, setText] = useState('')
  const { isLoading, isAutoAiFtpFlow } = viewModel
  const choose = (chosen: AiFtpRejectionAnswer) => {
    setAnswer(chosen)
    if (chosen !== Other) setText('')
  }
  const goOn = (...given: Parameters<typeof viewModel.continue>) => runIfOnline(() => viewModel.continue(...given))
  return (
    <StepPage width={488} heading={translate(messages.whyKept)}>
      <Text style={{ marginBottom: 24 }}>{translate(messages.whyKeptText)}</Text>
      <Options>
        {options
          .filter(([, value]) => !(value === Curious && isAutoAiFtpFlow))
          .map(([id, value]) => (
            <SurveyOptionButton
              key={id}
              id={id}
              text={translate(rejectionAnswers[id])}
              isSelected={answer === value}
              disabled={isLoading}
              style={{ maxWidth: 'none' }}
              onClick={() => choose(value)}
            />
          ))}
        {answer === Other && (
          <Textarea
            id="other-text"
            aria-label={translate(rejectionAnswers.other)}
            placeholder={translate(messages.tellMore)}
            value={text}
            readOnly={isLoading}
            style={{ height: 120, overflow: 'auto' }}
            onChange={({ target }) => setText(target.value)}
          />
        )}
      </Options>
      <ButtonRow>
        <Button variant="secondary" level="large" disabled={isLoading} onClick={() => goOn()}>
          {translate(messages.skip)}
        </Button>
        <Button level="large" isLoading={isLoading} disabled={answer === undefined} onClick={() => goOn(answer, text)}>
          {translate(messages.continue)}
        </Button>
      </ButtonRow>
      <FailureNote of={viewModel} />
    </StepPage>
  )
})

const Options = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 8, width: 412, maxWidth: '100%', marginBottom: 24 })
