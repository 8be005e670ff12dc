import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { ActivityType } from '../../../enums/activity'
import { DayColor } from '../../../enums/coaching'
import { displayLanguage, translate } from '../../../members/locale/catalog'
import { shortWeekdays } from '../../../members/locale/weekday-text'
import { MemberService } from '../../../members/member-service'
import { DayStatusService } from '../../../planning/coaching/day-status'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { useOpenRideIntensity } from '../../analysis/next-workout/provider'
import { ActivityCard } from '../../calendar/cards/activity-card'
import { CardOrientation } from '../../calendar/cards/card'
import { DayBadge, dayHighlight } from '../../calendar/day-status'
import { Button } from '../../kit/buttons'
import { plainText } from '../../kit/formatted-text'
import { ArrowDownIcon, TrashIcon } from '../../kit/icons/icons'
import { kitElement } from '../../kit/kit-element'
import { ScrollBox } from '../../kit/scroll-box'
import { LoadingSpinner } from '../../kit/spinner'
import { LineClamp, Paragraph } from '../../kit/text'
import { colorPalette, paletteColorForMode } from '../../kit/tokens'
import { Tooltip } from '../../kit/tooltip'
import { useService } from '../../shell/use-view-model'
import { RestDayCard } from './cards'
import { messages } from './messages'
import type { EventPair } from './store'

interface AdaptationCalendarProps {
  pairs: readonly EventPair[]
  isAdapting: boolean
  /** Ids of workouts that the proposed change of the plan would delete, but that the member wants to keep. */
  kept: readonly string[]
  toggleWorkoutToKeep: (id: string) => void
}

/** Delay in milliseconds before the dialog renders its calendar. The many cards take time, and the dialog should be visible first. */
const openingTime = 150

/**
 * While the member scrolls the calendar, the name of the next month appears at the top once its first day is this many pixels below the
 * upper edge.
 */
const monthEdge = 120

/** Calendar that shows how the plan would change: the planned activities of each day, and below each one its proposed replacement. */
export const AdaptationCalendar = observer(({ pairs, isAdapting, ...keeping }: AdaptationCalendarProps) => {
  const { todaysDate } = useService(MemberService)
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setOpen(true), openingTime)
    return () => clearTimeout(timer)
  }, [])
  const weeks = weeksOf(pairs, todaysDate!)
  const first = pairs[0]?.date ?? todaysDate!
  const [month, setMonth] = useState(first)
  const list = useRef<HTMLElement>(null)
  const followMonth = () => {
    const top = (list.current?.getBoundingClientRect().top ?? 0) + monthEdge
    const begun = [...(list.current?.querySelectorAll<HTMLElement>('[data-month]') ?? [])].filter(
      (day) => day.getBoundingClientRect().top <= top,
    )
    setMonth(begun.length ? DateTime.fromISO(begun.at(-1)!.dataset.month!, { zone: 'utc' }) : first)
  }
  return (
    <Calendar>
      <Months>
        <Paragraph weight="bold">{text(month, { month: 'long', year: 'numeric' })}</Paragraph>
        <Button variant="secondary" level="small" onClick={() => list.current?.scrollTo({ top: 0 })}>
          {translate(messages.today)}
        </Button>
      </Months>
      <Week aria-hidden>
        {weeks[0]!.map((day) => (
          <Weekday key={+day} level="micro">
            {shortWeekdays()[day.weekday - 1]}
          </Weekday>
        ))}
      </Week>
      <Weeks>
        {isOpen ? (
          <ScrollBox scrollRef={(element) => void (list.current = element)} onScroll={followMonth}>
            <div>
              {weeks.map((week) => (
                <Week key={+week[0]!}>
                  {week.map((day) => (
                    <Day
                      key={+day}
                      day={day}
                      isToday={+day === +todaysDate!}
                      pairs={pairs.filter(({ date }) => +date === +day)}
                      {...keeping}
                    />
                  ))}
                </Week>
              ))}
            </div>
          </ScrollBox>
        ) : (
          <Middle>
            <LoadingSpinner />
          </Middle>
        )}
        {isAdapting && (
          <Cover role="status">
            <LoadingSpinner variant="overlay" isDecorative />
            <Paragraph color="white">{translate(messages.adapting)}</Paragraph>
          </Cover>
        )}
      </Weeks>
    </Calendar>
  )
})

/**
 * Returns the weeks that the calendar shows, each from Monday to Sunday. It ends with the last planned activity, but has at least three
 * weeks.
 */
export function weeksOf(pairs: readonly Pick<EventPair, 'date'>[], today: DateTime): DateTime[][] {
  const first = (pairs[0]?.date ?? today).startOf('week')
  const last = pairs.at(-1)?.date ?? today
  const count = Math.max(3, Math.floor(last.diff(first, 'weeks').weeks) + 1)
  return Array.from({ length: count }, (_, week) => [0, 1, 2, 3, 4, 5, 6].map((day) => first.plus({ days: 7 * week + day })))
}

interface DayProps extends Pick<AdaptationCalendarProps, 'kept' | 'pairs' | 'toggleWorkoutToKeep'> {
  day: DateTime
  isToday: boolean
}

const Day = observer(({ day, isToday, pairs, kept, toggleWorkoutToKeep }: DayProps) => {
  const color = useService(DayStatusService).getDayStatus(day)?.color
  return (
    <Cell
      status={color}
      isInFirstWeek={day.day <= 7}
      isFirst={day.day === 1}
      data-month={day.day === 1 ? day.toISODate() : undefined}
      role="group"
      aria-label={text(day, { weekday: 'long', month: 'long', day: 'numeric' })}
    >
      <DayHead>
        <DayNumber aria-hidden isToday={isToday} level="small" weight="semibold">
          {day.day}
        </DayNumber>
        <DayBadge color={color} />
      </DayHead>
      {pairs.map((pair) => (
        <Pair key={pair.fromActivity.id} pair={pair} isKept={kept.includes(pair.fromActivity.id)} toggle={toggleWorkoutToKeep} />
      ))}
    </Cell>
  )
})

interface PairProps {
  pair: EventPair
  isKept: boolean
  toggle: (id: string) => void
}

/** A planned activity and its proposed replacement. If the proposal would delete the activity, a click keeps it. */
const Pair = observer(({ pair: { date, fromActivity, toActivity, isFromDeleted }, isKept, toggle }: PairProps) => {
  const description = fromActivity.isOpenRide ? '' : plainText(fromActivity.workout?.displayDescription ?? '')
  const isGoing = isFromDeleted && !isKept
  const press = isFromDeleted ? { onClick: () => toggle(fromActivity.id), 'aria-pressed': isKept } : {}
  return (
    <>
      <Tooltip
        isDisabled={!description}
        isToggleInteractive={isFromDeleted}
        style={{ display: 'block' }}
        placement={date.weekday >= 4 ? 'left' : 'right'}
        toggleElement={
          <Present>
            <OneCard activity={fromActivity} {...press} />
          </Present>
        }
      >
        <LineClamp lines={6}>{description}</LineClamp>
      </Tooltip>
      {isGoing && <TrashIcon size={16} color="red3" style={arrow} />}
      {toActivity && !isGoing && (
        <>
          <ArrowDownIcon size={16} color="red3" style={arrow} />
          <OneCard activity={toActivity} />
        </>
      )}
    </>
  )
})

interface OneCardProps {
  activity: PlannedActivity
  onClick?: () => void
  'aria-pressed'?: boolean
}

const OneCard = ({ activity, ...props }: OneCardProps) => {
  if (activity.type === ActivityType.Rest) return <RestDayCard />
  const isOfPlan = activity.customPlanId !== null && activity.originalDayOfWeek !== null
  return activity.isOpenRide && isOfPlan ? <OpenRideCard activity={activity} {...props} /> : <WorkoutCard activity={activity} {...props} />
}

const WorkoutCard = ({ activity, ...props }: OneCardProps & { intensity?: string }) => (
  <ActivityCard item={activity} orientation={CardOrientation.Portrait} noHover={!props.onClick} {...props} />
)

/** Card of a ride without a workout. On days when the member is tired, it shows a lower intensity. */
const OpenRideCard = observer((props: OneCardProps) => {
  const { date, isOpenRide, originalDayOfWeek, isRecoveryWeek, isYellowDayAdaptation } = props.activity
  const isYellowDay = useService(DayStatusService).getDayStatus(date)?.color === DayColor.Yellow
  const ride = { date, isOpenRide, originalDayOfWeek, isYellowDayAdaptation, isRecoveryWeek: isRecoveryWeek || isYellowDay }
  return <WorkoutCard {...props} intensity={useOpenRideIntensity(ride)} />
})

const text = (date: DateTime, format: Intl.DateTimeFormatOptions) => date.toLocaleString(format, { locale: displayLanguage() })

const arrow = { display: 'block', margin: '0 auto' }

const Calendar = kitElement('div')({ display: 'flex', flex: 1, flexDirection: 'column', minHeight: 0, padding: '0 24px' })

const Months = kitElement('div')({ display: 'flex', alignItems: 'center', justifyContent: 'space-between' })

const Week = kitElement('div')({ display: 'grid', gridTemplateColumns: 'repeat(7, minmax(0, 1fr))' })

const Weekday = kitElement(Paragraph)({ padding: '4px 0', textAlign: 'center' })

const Weeks = kitElement('div')({ position: 'relative', flex: 1, minHeight: 0 })

const Middle = kitElement('div')({ display: 'grid', placeItems: 'center', height: '100%' })

const Cover = kitElement('div')({
  position: 'absolute',
  inset: 0,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  gap: 16,
  background: 'rgba(21,21,21,0.9)',
})

interface CellLook {
  status?: DayColor
  isFirst: boolean
  isInFirstWeek: boolean
}

/** Cell for a day of the calendar. The lines between two months are thicker. */
const Cell = kitElement('div')<CellLook>(({ status, isFirst, isInFirstWeek, theme: { mode } }) => {
  const line = (isThick: boolean) => `${isThick ? 3 : 1}px solid ${paletteColorForMode('grey13', 'grey5', mode)}`
  return {
    boxSizing: 'border-box',
    display: 'flex',
    flexDirection: 'column',
    gap: 4,
    minHeight: 175,
    padding: `${isInFirstWeek ? 4 : 6}px 4px 4px`,
    borderTop: line(isInFirstWeek),
    borderInlineStart: line(isFirst),
    // Names on the cards wrap instead of being cut off, because these cards have no details panel that shows the full name.
    '&& *': { whiteSpace: 'normal' },
    ...dayHighlight(status),
  }
})

const DayHead = kitElement('div')({ display: 'flex', alignItems: 'center', justifyContent: 'space-between' })

const DayNumber = kitElement(Paragraph)<{ isToday: boolean }>(
  { width: 24, borderRadius: 12, lineHeight: '24px', textAlign: 'center' },
  ({ isToday }) => isToday && { background: colorPalette.red2, color: colorPalette.white },
)

const Present = kitElement('div')({ opacity: 0.84 })
