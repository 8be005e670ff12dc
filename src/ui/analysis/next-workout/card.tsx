/*
 * Shows what the member should do next, in a frame that takes on the colour of the day.
 * `NextWorkoutCard` chooses between the planned activity and today's ride; `PlannedCard` then
 * picks a rest day, a hidden workout or the full card. Buttons to start are added only for a
 * workout of today that isn't hidden. Clicks on a card go through one `open` function, which
 * records the click and opens the details in the side panel.
 */
import type { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { type ReactNode, use, useState } from 'react'
import { OnlineService } from '../../../api/online'
import { durationToClockParts } from '../../../domain/helpers/dates'
import { trainingZoneNames } from '../../../domain/progression/zones'
import { ActivityType } from '../../../enums/activity'
import type { DayColor } from '../../../enums/coaching'
import { RecommendationReason } from '../../../enums/planning'
import { displayLanguage, translate } from '../../../members/locale/catalog'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { ActivityCard } from '../../calendar/cards/activity-card'
import { Card, CardOrientation } from '../../calendar/cards/card'
import { cardMetaLines, WorkoutCardVariant } from '../../calendar/cards/figures'
import { PlanButtons } from '../../calendar/cards/plan-buttons'
import { DayBadge, dayHighlight } from '../../calendar/day-status'
import { type DetailsItem, openDetails } from '../../calendar/details/open'
import { useElementRect } from '../../kit/element-size'
import { kitElement } from '../../kit/kit-element'
import { NavigationStore } from '../../kit/side-panel/navigation-store'
import { Heading, Paragraph } from '../../kit/text'
import { paletteColorForMode, type ThemeMode } from '../../kit/tokens'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { RestDayCard } from '../../planning/adaptations/cards'
import { AdaptationMark } from '../../planning/adaptations/mark'
import { PlanAdaptationsStore } from '../../planning/adaptations/store'
import { isUpcomingFtpTest, plannedFtpTest } from '../../postride/ai-ftp/availability'
import { useAiFtp } from '../../postride/ai-ftp/provider'
import { useService } from '../../shell/use-view-model'
import { nextWorkoutMessages as messages } from '../messages'
import { type NextWorkout, useOpenRideIntensity } from './provider'

/** The member's next workout, with buttons to start it. If today calls for rest and nothing is planned, it shows today's ride instead. */
export const NextWorkoutCard = observer(({ next }: { next: NextWorkout }) => {
  const { activity, isToday, color, todaysRide } = next
  const panels = useService(NavigationStore)
  const { trackClick } = use(ScreenServicesContext)
  // Every card that can be opened uses this, so the click is recorded under the same two names
  // whatever is shown. Opening the details isn't awaited.
  const open = (item: DetailsItem) => {
    trackClick(isToday ? 'todays_workout' : 'next_workout')
    void openDetails(item, { panels })
  }
  // A day colour gives today priority over a workout of a later day. For example, with a colour
  // set and a workout tomorrow, today's ride is shown, or nothing at all without one. With no
  // colour, tomorrow's workout is shown.
  if (!activity || (color !== null && !isToday)) {
    if (!todaysRide) return null
    return (
      <Frame title={translate(messages.today)} color={color}>
        <ActivityCard item={todaysRide} orientation={CardOrientation.Landscape} onClick={() => open(todaysRide)} />
      </Frame>
    )
  }
  return (
    <Frame title={translate(isToday ? messages.today : messages.next)} date={dateText(activity.date, isToday)} color={color}>
      <PlannedCard next={next} activity={activity} open={() => open(activity)} />
      {isToday && !next.isHidden && <Actions activity={activity} />}
    </Frame>
  )
})

/**
 * Uses the app's display language instead of the browser's. June 11 reads "Thursday, June 11" if
 * it's today, and "on Thursday, June 11" otherwise.
 */
function dateText(day: DateTime, isToday: boolean): string {
  const date = day.toLocaleString({ weekday: 'long', month: 'long', day: 'numeric' }, { locale: displayLanguage() })
  return isToday ? date : translate(messages.on, { date })
}

const PlannedCard = observer(({ next, activity, open }: { next: NextWorkout; activity: PlannedActivity; open: () => void }) => {
  const adaptations = useService(PlanAdaptationsStore)
  // Called for rest days too, although they don't use the result: React needs the same hooks in
  // each render, so this has to stay above the early return.
  const intensity = useOpenRideIntensity(activity)
  if (activity.type === ActivityType.Rest) {
    // A rest day counts as recommended only if a red day is the reason; one that was simply
    // planned shows no reason.
    const isRecommended = activity.recommendationReason === RecommendationReason.RedDayRest
    return <RestDayCard isLying isRecommended={isRecommended} hasReason={isRecommended} onClick={open} />
  }
  return (
    <Positioned>
      {/* The card ignores clicks and keys while a notice covers it, which says that the plan should be adapted. */}
      <div inert={adaptations.needsAdaptation(activity)}>
        {next.isHidden ? (
          <HiddenWorkout activity={activity} />
        ) : (
          <ActivityCard item={activity} orientation={CardOrientation.Landscape} intensity={intensity} onClick={open} />
        )}
      </div>
      <AdaptationMark activity={activity} orientation={CardOrientation.Landscape} />
    </Positioned>
  )
})

/** A card for a planned workout that the member may not see yet. Shows only the workout's training zone and duration. */
const HiddenWorkout = observer(({ activity: { aiWorkoutDetails } }: { activity: PlannedActivity }) => {
  // Relies on the details being present whenever the next workout is hidden. Without them, this
  // line would throw.
  const { progressionId, duration } = aiWorkoutDetails!
  return (
    <Card variant={WorkoutCardVariant.Workout} orientation={CardOrientation.Landscape} noHover noButton>
      <Card.Main>
        <Card.Body>
          <Card.Title>{trainingZoneNames(progressionId)}</Card.Title>
          <Card.Data data={cardMetaLines({ duration: durationToClockParts(duration), isMetric: true })} />
        </Card.Body>
      </Card.Main>
    </Card>
  )
})

/** Buttons for today's workout. */
const Actions = observer(({ activity }: { activity: PlannedActivity }) => {
  const { type, workout, workoutId, isOpenRide } = activity
  const { isOnline } = useService(OnlineService)
  const { orchestrator } = useAiFtp()
  // Without a workout there's nothing to load, and an open ride gets no buttons here either.
  if (workoutId === null || isOpenRide) return null
  // The estimate needs the web service, so it isn't offered offline, even for an FTP test.
  const hasEstimate = isOnline && isUpcomingFtpTest(activity)
  // If the activity has no workout details, it counts as not outside and can be loaded.
  const canLoad = type === ActivityType.Cycling && !workout?.isOutside
  // Leaves out the whole row, as its border and padding would show even without buttons.
  if (!hasEstimate && !canLoad) return null
  // Stays undefined where no estimate is possible, and `PlanButtons` then shows no button for it.
  const estimate = hasEstimate ? () => orchestrator.initAiFtpWorkflow('career', plannedFtpTest(activity)) : undefined
  return (
    <DividedRow>
      <PlanButtons level="large" activity={activity} estimate={estimate} canLoad={canLoad} />
    </DividedRow>
  )
})

interface FrameProps {
  title: string
  /**
   * Left out when the card shows today's ride.
   */
  date?: string
  color: DayColor | null
  children: ReactNode
}

/** The frame of the card with the next workout. Its height changes smoothly with its content. */
function Frame({ title, date, color, children }: FrameProps) {
  // The element is kept in state, not in a ref object, because setting it has to cause another
  // render: only then does `useElementRect` receive an element to measure.
  const [content, setContent] = useState<HTMLElement | null>(null)
  const { height } = useElementRect(content)
  // CSS can't animate a height of "auto", so the measured height of the content is set on the
  // container in pixels. Before the first measurement it's 0, which becomes undefined, or the card
  // would start out collapsed. The content's height mustn't depend on the container's, as the two
  // would then drive each other.
  return (
    <Container data-testid="nextWorkoutContainer" style={{ height: height || undefined }}>
      <Content ref={setContent} status={color}>
        <Header>
          <div>
            <Heading level={4} tag="h2">
              {title}
            </Heading>
            {date && <Paragraph>{date}</Paragraph>}
          </div>
          <DayBadge color={color} />
        </Header>
        <Body>{children}</Body>
      </Content>
    </Container>
  )
}

/**
 * Clipping hides the part of the content that sticks out while the height catches up over 500 ms.
 * `flexShrink` keeps a flex parent from squeezing the card below that height.
 */
const Container = kitElement('section')(({ theme: { mode } }) => ({
  flexShrink: 0,
  width: 'calc(100% - 80px)',
  maxWidth: 640,
  margin: '0 auto 24px',
  overflow: 'clip',
  borderRadius: 4,
  background: paletteColorForMode('white', 'grey3', mode),
  boxShadow: '0 1px 3px rgba(0,0,0,0.2),0 6px 20px rgba(0,0,0,0.2)',
  transition: 'height 500ms',
}))

const Content = kitElement('div')<{ status: DayColor | null }>(({ status }) => dayHighlight(status))

/**
 * Shared by the header and the row of buttons, so that both dividers look alike.
 */
const line = (mode?: ThemeMode) => `1px solid ${paletteColorForMode('grey13', 'grey5', mode)}`

const Header = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'space-between',
  gap: 16,
  padding: '16px 20px',
  borderBottom: line(mode),
}))

/**
 * `DividedRow` cancels this padding with its negative margins, so the two have to change together.
 */
const Body = kitElement('div')({ display: 'grid', gap: 16, padding: 20 })

/**
 * The reference for absolutely positioned children, so that a notice can lie over the card. The
 * minimum width of 0 lets this grid item become narrower than its content.
 */
const Positioned = kitElement('div')({ position: 'relative', minWidth: 0 })

/**
 * The margins of -20px undo the padding of `Body` at the sides and the bottom, so the divider runs
 * across the full width. The row's own 20px at the sides bring the buttons back in line with the
 * card above.
 */
const DividedRow = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'center',
  justifyContent: 'flex-end',
  gap: 12,
  margin: '0 -20px -20px',
  padding: '12px 20px',
  borderTop: line(mode),
}))
