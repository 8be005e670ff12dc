/*
 * Draws a calendar item's card from one set of facts, which ActivityCard gets from ActivityCards
 * on each render and hands to the smaller pieces below. Those pieces choose the picture, the line
 * under the title and the figures, and none of them looks the item up again. Orientation steers
 * much of the layout: where the time of day goes, the picture's shape, and whether planned figures
 * stand beside actual ones. A hidden item takes its own path, showing only its workout type and a
 * generic drawing.
 */
import type { Duration } from 'luxon'
import { observer } from 'mobx-react-lite'
import { type ComponentPropsWithRef, type ReactNode, useState } from 'react'
import { AspectRatio } from '../../../domain/workouts/file-paths'
import { workoutTypeLabel } from '../../../domain/workouts/workout-type-label'
import { OpenType } from '../../../enums/planning'
import { translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import { PressableTag } from '../../kit/buttons'
import { AiIcon } from '../../kit/icons/icons'
import { currentTheme } from '../../kit/theme/theme'
import { useService } from '../../shell/use-view-model'
import { Card, CardOrientation } from './card'
import { type ActivityCardFacts, ActivityCards } from './card-context'
import { Marks, SchedulingBar, timeText } from './card-signs'
import { cardMetaLines } from './figures'
import { messages } from './messages'
import type { CardSource } from './models/factory'
import { hasBothPictures, type PictureSource, svgAddress, useItemPicture } from './pictures'
import { workoutKindSvg } from './workout-kinds/drawings'
import { workoutTypeZoneKey } from './workout-kinds/kinds'

interface ActivityCardProps extends Omit<ComponentPropsWithRef<'div'>, 'onClick'> {
  item: CardSource
  orientation: CardOrientation
  onClick?: () => void
  hideImage?: boolean
  /** Text that says how hard a ride without a workout should be. */
  intensity?: string
  /** Turns hover effects off. */
  noHover?: boolean
  /** Buttons below the card. */
  footer?: ReactNode
}

/** Draws the card of any item on the calendar or in a list: a workout, a planned activity, a ride or an activity in another sport. */
export const ActivityCard = observer(function ActivityCard({
  item,
  onClick,
  hideImage,
  noHover,
  footer,
  ref,
  ...props
}: ActivityCardProps) {
  // Both are taken out here so that `attributes` holds only what may be spread onto the card.
  const { orientation, intensity, ...attributes } = props
  const facts = useService(ActivityCards).factsOf(item)
  const { variant, race, isSkipped, isComplete, name, timeOfDay, services } = facts
  // Depends on a recorded ride or activity, not on `isComplete`. An item that is complete without
  // either one still counts as not done here and can show the services its workout was sent to.
  const isDone = !!facts.workoutRecord || !!facts.activity
  const isLying = orientation === CardOrientation.Landscape || orientation === CardOrientation.LandscapeSmall
  // Only the part of the card above its footer is a button and takes the focus: the footer has buttons, and buttons can't be nested.
  const press = { ref, ...(onClick && { onClick: () => onClick() }) }
  // Exactly one element receives `press`: the whole card when there is no footer, otherwise
  // Card.Main, while the card itself gets `noButton`. `attributes` is spread last, so it wins over
  // the props set before it. Each service in the sync footer can be marked as synced, because the
  // facts of an item without a ride list only services that already have the workout.
  return (
    <>
      {!isLying && <SchedulingBar timeOfDay={timeOfDay} />}
      <Card
        variant={variant}
        orientation={orientation}
        isSkipped={isSkipped}
        noHover={noHover}
        racePriority={race || null}
        isCompleted={isComplete}
        {...(footer ? { noButton: true } : press)}
        {...attributes}
      >
        <Card.Main {...(footer ? { ...press, ...(onClick && { tag: PressableTag }) } : {})}>
          {!hideImage && <ItemPicture facts={facts} aspect={isLying ? AspectRatio.Normal : AspectRatio.WideScreen} />}
          <Card.Body>
            <Card.BodyTopRow>
              <Card.Title>{name}</Card.Title>
              {(facts.isAdapted || facts.hidden) && <AiIcon size={14} color="grey9" title={translate(messages.chosenForYou)} />}
              {isLying && <Belongings {...facts} />}
              <Card.Icons />
            </Card.BodyTopRow>
            <QuietLine facts={facts} timeOfDay={isLying ? timeOfDay : null} intensity={intensity} />
            <Card.BodyBottomRow>
              <Card.Data data={figuresOf(facts, orientation)} />
              {!isDone && isLying && services.length > 0 && (
                <Card.SyncFooter source={services} sourceSyncedState={new Map(services.map((service) => [service, true]))} />
              )}
            </Card.BodyBottomRow>
          </Card.Body>
        </Card.Main>
        {footer && <Card.Footer>{footer}</Card.Footer>}
      </Card>
    </>
  )
})

/**
 * Compares by identity, so the marks appear only if the card's item is the planned activity
 * itself. The card of a ride that belongs to a planned activity has the ride as its item and shows
 * none.
 */
const Belongings = ({ item, plannedActivity }: ActivityCardFacts) =>
  item === plannedActivity && (
    <Marks
      isPlanAssociated={plannedActivity.customPlanId !== null}
      isGroupWorkout={plannedActivity.groupWorkoutRoomId !== null}
      isRecurring={plannedActivity.isRecurring}
    />
  )

interface QuietLineProps extends Pick<ActivityCardProps, 'intensity'> {
  facts: ActivityCardFacts
  /**
   * Null on upright cards, where SchedulingBar already shows the time.
   */
  timeOfDay: Duration | null
}

function QuietLine({ facts, timeOfDay, intensity }: QuietLineProps) {
  const { descriptor, hidden, zone, level, workout, isComplete, prediction } = facts
  const { getProgressionName } = currentTheme()
  // The planned level is passed on only if it adds something: a completed workout with achieved
  // level 5.2 and planned level 4.8 passes 4.8, but with 4.8 for both it passes null. `intensity`
  // comes after the descriptor's props so that it takes precedence over them.
  return (
    <Card.BodyMiddleRow>
      {timeOfDay && <Card.Meta>{`${timeText(timeOfDay)} ·`}</Card.Meta>}
      {hidden ? (
        <Card.Meta>{workoutTypeLabel(hidden.type)}</Card.Meta>
      ) : (
        <Card.Meta
          {...descriptor}
          difficultyRating={intensity}
          progressionName={zone && getProgressionName(zone)}
          progressionLevel={level}
          progressionLevelPlanned={isComplete && level !== workout?.progressionLevel ? workout?.progressionLevel : null}
        />
      )}
      {prediction && <Card.Meta>{`· ${prediction}`}</Card.Meta>}
    </Card.BodyMiddleRow>
  )
}

/** Narrow cards show only the actual duration, distance and so on, without the planned ones beside them. */
function figuresOf({ figures, isMetric, descriptor, openType }: ActivityCardFacts, orientation: CardOrientation) {
  const lines = cardMetaLines({ ...figures, isMetric }, descriptor.activityType, openType !== OpenType.None)
  // Works on copies without `originalValue`, since the figure row writes the planned value
  // whenever that field is set. A line with value "40" and original value "45" reads "40" in
  // portrait and "40 / 45" in the other orientations.
  return orientation === CardOrientation.Portrait ? lines.map(({ originalValue: _, ...line }) => line) : lines
}

/** Shows the map or the chart of a card's item. If it has both, hovering swaps them. */
const ItemPicture = observer(function ItemPicture({ facts, aspect }: { facts: ActivityCardFacts; aspect: AspectRatio }) {
  const hasBoth = hasBothPictures(useService(MemberService))
  const [isSwapped, setSwapped] = useState(false)
  // The hooks must stay above the return for hidden items. An item can stop being hidden between
  // two renders, and React needs the same hooks in the same order each time.
  const { picture, onError } = useItemPicture(pictureSourceOf(facts), aspect, isSwapped, hasBoth)
  if (facts.hidden) {
    const { type, zone } = facts.hidden
    return <Card.Image src={svgAddress(workoutKindSvg(workoutTypeZoneKey(type, zone), facts.isOutside))} />
  }
  // Swapping needs a member who has both pictures and an external ride with a recorded path.
  // Otherwise no pointer handlers are attached, and hovering changes nothing.
  const canSwap = hasBoth && facts.workoutRecord?.isExternal && facts.workoutRecord.hasPathCoordinates
  return (
    <div onPointerEnter={canSwap ? () => setSwapped(true) : undefined} onPointerLeave={canSwap ? () => setSwapped(false) : undefined}>
      <Card.Image src={picture?.src} isMap={picture?.isMap} decoding="async" onError={onError}>
        {(facts.workoutRecord || facts.activity) && <Card.OverlayIcons source={facts.services} />}
      </Card.Image>
    </div>
  )
})

/**
 * The order of the cases matters: what was actually ridden or done wins over the plan, and an open
 * ride has no workout to draw, so its source is empty. An outside workout without an original
 * falls back to the workout itself.
 */
function pictureSourceOf({ workout, workoutRecord, activity, plannedActivity, isOutside, openType }: ActivityCardFacts): PictureSource {
  if (workoutRecord || activity) return { workoutRecord, activity }
  if (openType !== OpenType.None) return {}
  // The chart of an outside workout is drawn from the inside workout on which the outside one is based.
  return { workout: (isOutside && plannedActivity?.originalWorkout) || workout, isOutside }
}
