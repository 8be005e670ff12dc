import { Duration } from 'luxon'
import type { ReactNode } from 'react'
import { durationToClockParts } from '../../../src/domain/helpers/dates'
import { distanceIn, speedIn } from '../../../src/domain/helpers/units'
import { ActivityType } from '../../../src/enums/activity'
import { OpenType } from '../../../src/enums/planning'
import { Card, CardOrientation } from '../../../src/ui/calendar/cards/card'
import { Marks, timeText } from '../../../src/ui/calendar/cards/card-signs'
import {
  type CardFigures,
  calendarItemActivityType,
  cardMetaLines,
  UnitSystem,
  workoutItemType,
} from '../../../src/ui/calendar/cards/figures'
import { factorText, wholeFigure } from '../../../src/ui/calendar/cards/models/card-item'
import { PressableTag } from '../../../src/ui/kit/buttons'
import { currentTheme } from '../../../src/ui/kit/theme/theme'
import type { CalendarEntry, Training } from '../pages/training'

interface TrainingCardProps {
  training: Training & Partial<CalendarEntry>
  isMetric: boolean
  /** Date that the card shows in place of the time of day. */
  date?: string
  /** True for a planned activity that wasn't done on its day. */
  isMissed?: boolean
  onClick: () => void
  /** Buttons below the card. */
  footer?: ReactNode
}

/** A card for a workout, a planned activity or a ride, which looks as in the application's calendar. */
export function TrainingCard({ training, isMetric, date, isMissed, onClick, footer }: TrainingCardProps) {
  const { name, sport, openType, workoutId, zone, level, picture, time, isDone, isRecurring, isInPlan } = training
  const { getProgressionName } = currentTheme()
  const variant = calendarItemActivityType({
    type: workoutId ? workoutItemType : sport,
    workout: workoutId ? { id: workoutId } : null,
    hasProgressionData: zone !== null,
    openRideType: openType,
  })
  const lines = cardMetaLines(figuresOf(training, isMetric), sport, openType !== OpenType.None)
  const when = date ?? (time && timeText(Duration.fromISOTime(time)))
  return (
    <Card
      variant={variant}
      orientation={CardOrientation.LandscapeSmall}
      isSkipped={isMissed}
      isCompleted={isDone}
      // An HTML button can't contain other buttons. So if the card has some below, only the part above them can be clicked as a whole.
      noButton={Boolean(footer)}
      onClick={onClick}
    >
      <Card.Main {...(footer ? { tag: PressableTag, onClick } : {})}>
        <Card.Image src={picture?.src} isMap={picture?.isMap} decoding="async" />
        <Card.Body>
          <Card.BodyTopRow>
            <Card.Title>{name}</Card.Title>
            <Marks isPlanAssociated={isInPlan} isRecurring={isRecurring} />
            <Card.Icons />
          </Card.BodyTopRow>
          <Card.BodyMiddleRow>
            {when && <Card.Meta>{`${when} ·`}</Card.Meta>}
            <Card.Meta activityType={sport} progressionName={zone && getProgressionName(zone)} progressionLevel={level} />
          </Card.BodyMiddleRow>
          <Card.BodyBottomRow>
            <Card.Data data={lines} />
          </Card.BodyBottomRow>
        </Card.Body>
      </Card.Main>
      {footer && <Card.Footer>{footer}</Card.Footer>}
    </Card>
  )
}

function figuresOf(training: Training, isMetric: boolean): CardFigures {
  const { seconds, tss, intensityFactor, kilojoules, metres, plannedDistance, metresPerSecond } = training
  const poolLengthUnit = training.poolLengthUnit === null ? null : UnitSystem[training.poolLengthUnit as keyof typeof UnitSystem]
  return {
    duration: durationToClockParts(seconds),
    tss: wholeFigure(tss),
    intensityFactor: factorText(intensityFactor),
    kj: wholeFigure(kilojoules),
    distance: metres
      ? distanceText(training.sport, metres, poolLengthUnit === null ? isMetric : poolLengthUnit === UnitSystem.Metric)
      : plannedDistance,
    speed: metresPerSecond && speedIn('kph-mph', metresPerSecond, isMetric)?.toFixed(1),
    poolLengthUnit,
    isMetric,
  }
}

/** Formats a distance with as many decimals as the application's calendar shows. */
function distanceText(sport: ActivityType, metres: number, isMetric: boolean): string {
  if (sport === ActivityType.Swimming) return distanceIn('m-yd', metres, isMetric).toFixed(0)
  return distanceIn('km-mi', metres, isMetric).toFixed(sport === ActivityType.Cycling ? 1 : 2)
}
