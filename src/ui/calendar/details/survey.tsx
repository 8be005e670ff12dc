import { observer } from 'mobx-react-lite'
import { use, useEffect, useState } from 'react'
import type { SurveyOption } from '../../../api/endpoints/surveys'
import { describeError } from '../../../core/logging/errors'
import { outcomeForLabel, outcomeInDetails } from '../../../domain/rides/survey/ride-outcome'
import { isEffortRating, PerceivedEffort, surveyOptionOrder } from '../../../domain/rides/survey/survey-elements'
import { translate } from '../../../members/locale/catalog'
import { MemberSettingService } from '../../../members/member-settings'
import { MemberSettingKey } from '../../../members/setting-keys'
import { PlanService } from '../../../planning/coaching/current-plans'
import { CalendarSchedulingService } from '../../../planning/scheduling/calendar-scheduling-service'
import { surveyHeadlines } from '../../../postride/survey-texts'
import { Button } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { useOwnClicks } from '../../kit/layers/layer'
import { ScrollBox } from '../../kit/scroll-box'
import { NavigationStore } from '../../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../../kit/side-panel/panel-heading'
import { SidePanelFooter } from '../../kit/side-panel/panel-parts'
import { LoadingSpinner } from '../../kit/spinner'
import { Heading, Paragraph } from '../../kit/text'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { PlanAdaptationsStore } from '../../planning/adaptations/store'
import { OtherReasonInput, SurveyOptionButton } from '../../postride/survey-pieces'
import { useService } from '../../shell/use-view-model'
import { surveyMessages as texts } from './messages'
import type { ActivityViewModel } from './models/ride'

/** Survey about how a ride felt, for members who answer it some time after the ride or change their answer. */
export const PostRideSurveySection = observer(({ ride }: { ride: ActivityViewModel }) => {
  useEffect(() => void ride.initSurveyOptions().catch(() => {}), [ride])
  return (
    <>
      <SidePanelHeading headline={translate(texts.title)} collapse />
      {ride.surveyOptions.length ? (
        <Answer ride={ride} />
      ) : (
        <Middle role="status">
          <LoadingSpinner />
        </Middle>
      )}
    </>
  )
})

/**
 * Survey question in which the member chooses how hard the ride was, and a reason if that effort has any. For "Other", they write a text.
 */
const Answer = observer(({ ride }: { ride: ActivityViewModel }) => {
  const { selectedParentSurveyOption: storedEffort, selectedSurveyOption: stored, surveyResponseOtherText: storedText } = ride
  const storedReason = stored === storedEffort ? null : stored
  const [effort, setEffort] = useState(storedEffort)
  const [reason, setReason] = useState(storedReason)
  const [text, setText] = useState(storedText ?? '')
  const [showsReasons, setShowsReasons] = useState(storedReason !== null)
  const hasReasons = !!effort?.children?.length
  const chosen = showsReasons ? reason : effort
  const [showsText, setShowsText] = useState(chosen?.kind === PerceivedEffort.Other)
  const options = (showsReasons ? (effort?.children ?? []) : ride.surveyOptions).toSorted(surveyOptionOrder)

  const choose = (option: SurveyOption) => {
    if (showsReasons) setReason(option)
    else {
      setEffort(option)
      // The member has changed the effort. Most efforts have the same reasons, so the chosen reason stays selected if the new effort has
      // it, too.
      setReason(option.children?.find(({ kind }) => kind === reason?.kind) ?? null)
      setShowsReasons(!!option.children?.length)
    }
    setShowsText(option.kind === PerceivedEffort.Other)
  }
  const onClickCapture = useOwnClicks(showsReasons, showsText)
  const isAnswered = effort !== null && (!hasReasons || reason !== null)
  // The member's own words are saved only with the survey answer "Other".
  const ownWords = ((hasReasons && reason) || effort)?.kind === PerceivedEffort.Other ? text || null : null
  const isStored = effort === storedEffort && reason === storedReason && text === (storedText ?? '')
  const { save, isSaving } = useSave(ride)

  const panels = useService(NavigationStore)
  const { trackClick } = use(ScreenServicesContext)
  const back = () => {
    if (showsText) return setShowsText(false)
    if (showsReasons) return setShowsReasons(false)
    trackClick('cancel')
    panels.closeSlideOut()
  }
  const { headline, subhead, headlineOther } = surveyHeadlines({
    type: ride.missedSurvey ? outcomeForLabel(ride.missedSurvey.type) : outcomeInDetails(ride.classification),
    isChildSurvey: showsReasons,
    pendingSurvey: ride.missedSurvey,
    isRpeSurvey: options.every(({ kind }) => isEffortRating(kind)),
  })
  return (
    <>
      <Body>
        <ScrollBox refresh={options}>
          <Question onClickCapture={onClickCapture}>
            <Heading level={6} tag="h3">
              {showsText ? (headlineOther ?? headline) : headline}
            </Heading>
            {!showsText && subhead && <Paragraph level="small">{subhead}</Paragraph>}
            {showsText ? (
              <OtherReasonInput inputPlaceholder={translate(texts.tellUs)} text={text} onTextChange={setText} />
            ) : (
              options.map((option) => (
                <SurveyOptionButton
                  key={option.elementId}
                  isSidebar
                  text={option.text}
                  isSelected={option === chosen}
                  disabled={isSaving}
                  onClick={() => choose(option)}
                />
              ))
            )}
          </Question>
        </ScrollBox>
      </Body>
      <SidePanelFooter>
        <Buttons onClickCapture={onClickCapture}>
          <Button variant="secondary" disabled={isSaving} onClick={back}>
            {translate(showsText || showsReasons ? texts.back : texts.cancel)}
          </Button>
          <Button isLoading={isSaving} disabled={!isAnswered || isStored} onClick={() => void save(effort!, reason, ownWords)}>
            {translate(texts.save)}
          </Button>
        </Buttons>
      </SidePanelFooter>
    </>
  )
})

/** Returns a function that saves the survey answer and closes the survey. If saving fails, the survey stays open and the member is told. */
function useSave(ride: ActivityViewModel) {
  const panels = useService(NavigationStore)
  const plans = useService(PlanService)
  const settings = useService(MemberSettingService)
  const adaptations = useService(PlanAdaptationsStore)
  const scheduling = useService(CalendarSchedulingService)
  const { logger } = use(ScreenServicesContext)
  const [isSaving, setSaving] = useState(false)
  const save = async (effort: SurveyOption, reason: SurveyOption | null, text: string | null) => {
    const panel = panels.captureSidePanel()
    setSaving(true)
    try {
      await ride.saveSurveySelection(effort, reason, text)
    } catch (error) {
      logger('PostRideSurvey').logWithIndexing(`The answer about ride ${ride.item.id} was not stored: ${describeError(error)}`)
      scheduling.displayErrorBanner(texts.notSaved)
      return setSaving(false)
    }
    panels.closeSlideOutIfStill(panel)
    if (!plans.hasCurrentOrFuturePlans) return
    await settings.addOrUpdate(MemberSettingKey.NeedsAdaptation, true)
    void adaptations.adaptStatusCheck(true)
  }
  return { save, isSaving }
}

const Middle = kitElement('div')({ display: 'grid', placeItems: 'center', flex: 1 })
const Body = kitElement('div')({ flex: 1, minHeight: 0 })
const Question = kitElement('div')({ display: 'grid', gap: 12, padding: 20 })
const Buttons = kitElement('div')({ display: 'flex', justifyContent: 'space-between', flex: 1 })
