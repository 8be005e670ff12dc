import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { OnlineService } from '../../../../api/online'
import { RacePriority } from '../../../../enums/calendar'
import { MemberRole } from '../../../../enums/member'
import { WorkoutRecordMlClassificationType as Outcome } from '../../../../enums/progression'
import { displayLanguage, translate } from '../../../../members/locale/catalog'
import { activityTypeDisplayName } from '../../../kit/activity-types'
import { UnstyledButton } from '../../../kit/buttons'
import { focusVisibleRing } from '../../../kit/focus'
import { CheckCircleIcon } from '../../../kit/icons/icons'
import { kitElement } from '../../../kit/kit-element'
import { NavigationStore } from '../../../kit/side-panel/navigation-store'
import { Heading, Paragraph } from '../../../kit/text'
import { colorPalette, defaultTextColor, fontFamily } from '../../../kit/tokens'
import { Tooltip } from '../../../kit/tooltip'
import { useService } from '../../../shell/use-view-model'
import { openSurvey } from '../forms'
import { effortNames, messages, outcomeNames } from '../messages'
import { ActivityViewModel } from '../models/ride'
import type { RideDetailViewModel } from '../models/ride-detail'

/** Shows when an activity takes place, whether it's completed, how it felt, and its priority if it's a race. */
export const ActivityStatusSummary = observer(({ model }: { model: RideDetailViewModel }) => {
  const { activity, isComplete, race } = model
  const date = dateText(model)
  const ride = model instanceof ActivityViewModel ? model : null
  if (!date && !race) return null
  return (
    <Row>
      <div style={{ flex: 1, minWidth: 0 }}>
        {date && (
          <Line>
            {isComplete && <CheckCircleIcon size={18} color="green3" />}
            <Paragraph tag="span" level="small">
              {activity && `${activityTypeDisplayName(activity.type, model.sport, model.subSport)} • `}
              {translate(isComplete ? messages.completed : messages.scheduled)}{' '}
              {ride && model.member?.hasRole(MemberRole.Admin) ? (
                <Tooltip inline placement="bottom" toggleElement={<NoWrap>{date}</NoWrap>} text={ride.classificationInfo} />
              ) : (
                <NoWrap>{date}</NoWrap>
              )}
            </Paragraph>
          </Line>
        )}
        {ride && <Effort ride={ride} />}
      </div>
      {race && (
        <Heading level={4} tag="span" color="red">
          {RacePriority[race]}
        </Heading>
      )}
    </Row>
  )
})

/**
 * Shows how hard the ride felt to the member. The line stays empty until the survey's possible answers are loaded, so that nothing below it
 * moves.
 */
const Effort = observer(({ ride }: { ride: ActivityViewModel }) => {
  const panels = useService(NavigationStore)
  const { isOnline } = useService(OnlineService)
  const { item, isExcludedFromSurvey, isMissingSurvey, needsSurveyOptions } = ride
  useEffect(() => {
    if (needsSurveyOptions && isOnline) void ride.initSurveyOptions()
  }, [ride, needsSurveyOptions, isOnline])
  if (isExcludedFromSurvey) {
    if (!item.isFTPTest && !item.isIntroRide) return null
    return <Paragraph level="small">{`${translate(messages.rpe)} ${translate(messages.surveyCompleted)}`}</Paragraph>
  }
  const linkOf = (text: string) => (
    <LinkButton type="button" onClick={() => openSurvey(ride, panels)}>
      {text}
    </LinkButton>
  )
  if (isMissingSurvey) return linkOf(translate(messages.howDidItFeel))
  if (needsSurveyOptions) return <Paragraph level="small">&nbsp;</Paragraph>
  const text = effortText(ride)
  return (
    <Paragraph level="small">
      {translate(messages.rpe)} {ride.canEditSurvey ? linkOf(text) : text}
    </Paragraph>
  )
})

export function effortText({ classification, selectedSurveyOption }: Pick<ActivityViewModel, 'classification' | 'selectedSurveyOption'>) {
  const said = effortNames[selectedSurveyOption?.kind as keyof typeof effortNames]
  if (said) return translate(said)
  const { type, isCutShort } = classification ?? {}
  if (isCutShort || type === Outcome.CutShort) return translate(outcomeNames.cutShort)
  if (type === Outcome.Fail) return translate(outcomeNames.struggle)
  return translate(type === Outcome.NotStarted ? outcomeNames.notStarted : outcomeNames.success)
}

/** Returns date and time of an activity as text, for example "Mar 5, 2024, 6:30 PM CET (Tue)". */
export function dateText({ scheduledOrCompletedDate, includesScheduledTime, isComplete, isPlanned }: RideDetailViewModel): string {
  const date = scheduledOrCompletedDate?.setLocale(displayLanguage())
  if (!date) return ''
  const day = date.toLocaleString(includesScheduledTime ? DateTime.DATETIME_MED : DateTime.DATE_MED)
  const zone = includesScheduledTime && isPlanned && !isComplete ? ` ${date.offsetNameShort}` : ''
  return `${day}${zone} (${date.weekdayShort})`
}

const LinkButton = kitElement(UnstyledButton)(focusVisibleRing, ({ theme: { mode } }) => ({
  background: 'transparent',
  color: colorPalette[defaultTextColor(mode)],
  fontFamily,
  fontSize: '1.4rem',
  textDecoration: 'underline',
}))

const Row = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 16 })
const Line = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 6 })
const NoWrap = kitElement('span')({ whiteSpace: 'nowrap' })
