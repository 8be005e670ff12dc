/*
 * Renders a ride survey one page at a time and passes each click to the survey object, which holds
 * the answers, the rider's own text and the progress of saving. A list of answers shows until the
 * survey reports that the "other" answer is selected; then a text field takes its place. The only
 * thing the views do by themselves is move the focus when they mount. Going back and submitting
 * are calls to the survey as well, and the page changes when the survey's fields do.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { RideOutcome } from '../../domain/rides/survey/ride-outcome'
import { isEffortRating } from '../../domain/rides/survey/survey-elements'
import { translate } from '../../members/locale/catalog'
import type { PostWorkoutSurvey } from '../../postride/survey'
import { surveyHeadlines } from '../../postride/survey-texts'
import { Button } from '../kit/buttons'
import { kitElement } from '../kit/kit-element'
import { useOwnClicks } from '../kit/layers/layer'
import { messages } from './messages'
import { OtherReasonInput, ScrollingSurveyLayout, SurveyButtons, SurveyHeading, SurveyLayout, SurveyOptionButton } from './survey-pieces'

export interface SurveyViewProps {
  survey: PostWorkoutSurvey
}

/** Shows the survey about a ride, page by page. Fills its parent element. */
export const SurveyView = observer(({ survey }: SurveyViewProps) =>
  survey.isOtherSelected ? <OwnWords survey={survey} /> : <Options key={survey.parent?.elementId} survey={survey} />,
)

/**
 * `SurveyView` sets the parent's id as the key, so React mounts this view anew when the rider
 * moves between the first question and a follow-up question. Without the key, the focus effect
 * below wouldn't run for the new page.
 */
const Options = observer(({ survey }: SurveyViewProps) => {
  // Reads the fields during rendering, so that the observer follows them. `selected` has to be the
  // same object as its entry in `options`, because the buttons compare by identity.
  const { options, selected, parent, surveyType, isBusy } = survey
  const page = useRef<HTMLDivElement>(null)
  // The empty list of dependencies limits this to the mount. If it ran after each rendering, it
  // would pull the focus away from the buttons below the answers.
  useEffect(() => {
    // Searches only inside this question. If nothing matches, the container itself takes the
    // focus, which its `tabIndex` of -1 permits.
    const find = (selector: string) => page.current?.querySelector<HTMLElement>(selector)
    // Focuses the selected answer when the rider comes back from the text field.
    const option = find('[aria-pressed="true"]') ?? find('[aria-pressed]')
    ;(option ?? page.current)?.focus()
  }, [])
  // One answer that isn't an effort rating makes this false. For an empty list `every` returns
  // true.
  const isRpeSurvey = options.every(({ kind }) => isEffortRating(kind))
  const { headline, subhead } = surveyHeadlines({ type: surveyType, isChildSurvey: parent !== null, isRpeSurvey })
  return (
    <ScrollingSurveyLayout>
      <Question ref={page} tabIndex={-1} onClickCapture={useOwnClicks()}>
        <SurveyHeading text={headline} subhead={subhead} />
        <Answers count={options.length}>
          {options.map((option) => (
            <SurveyOptionButton
              key={option.elementId}
              text={option.text}
              isSelected={option === selected}
              disabled={isBusy}
              onClick={() => survey.handleOptionSelect(option)}
            />
          ))}
        </Answers>
        <SurveyButtons>
          {survey.canSkip && (
            <Button variant="secondary" level="large" stretch="wide" disabled={isBusy} onClick={() => survey.handleSkip()}>
              {translate(messages.skip)}
            </Button>
          )}
          {parent && (
            <Button variant="secondary" level="large" stretch="wide" disabled={isBusy} onClick={() => survey.handleBack()}>
              {translate(messages.back)}
            </Button>
          )}
          <Button level="large" stretch="wide" disabled={!survey.canSubmit} isLoading={isBusy} onClick={() => survey.handleSubmit()}>
            {translate(messages.submit)}
          </Button>
        </SurveyButtons>
      </Question>
    </ScrollingSurveyLayout>
  )
})

/**
 * The text lives in the survey and not in this component, so it's still there after a failed
 * attempt to save, when the error shows next to it.
 */
const OwnWords = observer(({ survey }: SurveyViewProps) => {
  const page = useRef<HTMLDivElement>(null)
  useEffect(() => page.current?.querySelector('textarea')?.focus(), [])
  // With a parent, the rider came here from the follow-up question, so the headline is the one for
  // a failed ride, whatever type the survey itself has.
  const type = survey.parent ? RideOutcome.Fail : survey.surveyType
  // Falls back to the normal headline if there's no special one for the text field.
  const { headline, headlineOther = headline } = surveyHeadlines({ type, isChildSurvey: false })
  return (
    <SurveyLayout>
      <Question ref={page} onClickCapture={useOwnClicks()}>
        <SurveyHeading text={headlineOther} />
        <OtherReasonInput
          inputPlaceholder={translate(messages.tellUs)}
          text={survey.ownWords}
          onTextChange={(text) => void (survey.ownWords = text)}
          error={survey.hasFailed ? translate(messages.notSaved) : undefined}
          style={{ marginTop: 24 }}
          submitClick={(text) => survey.handleFeedBackSubmit(text)}
          backClick={() => survey.handleBack()}
        />
      </Question>
    </SurveyLayout>
  )
})

/**
 * The container can get the focus from the effect in `Options`, and shouldn't show a focus ring
 * around the whole page then.
 */
const Question = kitElement('div')({ outline: 'none' })

/** Grid for the answers. Up to five fit into one column; more get two. */
const Answers = kitElement('div')<{ count: number }>(({ count }) => ({
  display: 'grid',
  gridAutoFlow: 'column',
  gridTemplateRows: `repeat(${count > 5 ? Math.ceil(count / 2) : count}, auto)`,
  gridAutoColumns: 'minmax(0, 280px)',
  justifyContent: 'center',
  gap: 8,
  marginTop: 24,
}))
