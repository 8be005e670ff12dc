import type { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useCallback, useEffect, useRef, useState } from 'react'
import type { DayColor } from '../../enums/coaching'
import { displayLanguage, translate } from '../../members/locale/catalog'
import { MemberService } from '../../members/member-service'
import { DayStatusService } from '../../planning/coaching/day-status'
import { Button } from '../kit/buttons'
import { ChevronLeftIcon, ChevronRightIcon } from '../kit/icons/icons'
import { kitElement } from '../kit/kit-element'
import { ScrollBox } from '../kit/scroll-box'
import { NavigationStore, type PanelConfig } from '../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../kit/side-panel/panel-heading'
import { Paragraph } from '../kit/text'
import { paletteColorForMode } from '../kit/tokens'
import { PlanAdaptationsStore } from '../planning/adaptations/store'
import { useService } from '../shell/use-view-model'
import { CalendarData, type CalendarItem } from './calendar-data'
import { ActivityCard } from './cards/activity-card'
import { CardOrientation } from './cards/card'
import { DayBadge, dayHighlight } from './day-status'
import { openDetails } from './details/open'
import { messages } from './messages'

interface WeekPanelProps {
  /** Any day of the week to begin with. */
  day: DateTime
  /** Where the member left the panel: the pixels above its upper edge, and the item that was opened. */
  scrollTop?: number
  opened?: string
}

const config: PanelConfig = { size: 'large' }

export const openWeek = (panels: NavigationStore, props: WeekPanelProps) => panels.openSidePanel(WeekPanel, props, config)

/** A week of the member's calendar, Monday to Sunday. */
export const WeekPanel = observer(function WeekPanel({ day, scrollTop = 0, opened }: WeekPanelProps) {
  const panels = useService(NavigationStore)
  const { todaysDate } = useService(MemberService)
  const adaptations = useService(PlanAdaptationsStore)
  useEffect(() => void adaptations.adaptStatusCheck(), [adaptations])
  const [monday, setMonday] = useState(() => day.startOf('week'))
  const area = useRef<HTMLElement>(null)
  const scrollRef = useCallback(
    (element: HTMLElement | null) => {
      area.current = element
      if (element) element.scrollTop = scrollTop
    },
    [scrollTop],
  )

  const days = [0, 1, 2, 3, 4, 5, 6].map((number) => monday.plus({ days: number }))
  const [from, to] = [days[0]!, days[6]!].map((date) => text(date, { month: 'short', day: 'numeric' }))
  const dayStatus = useService(DayStatusService)
  useEffect(() => void dayStatus.fetchPeriodStatuses(monday), [dayStatus, monday])
  const turn = (weeks: number) => {
    setMonday(monday.plus({ weeks }))
    area.current?.scrollTo({ top: 0 })
  }
  const open = (item: CalendarItem) => {
    const props: WeekPanelProps = { day: monday, scrollTop: area.current?.scrollTop, opened: item.id }
    void openDetails(item, { panels, back: { component: WeekPanel, props, config } })
  }
  return (
    <>
      <SidePanelHeading headline={translate(messages.weekFrom, { from, to })}>
        <Turn>
          <Button variant="secondary" isSquare aria-label={translate(messages.previousWeek)} onClick={() => turn(-1)}>
            <ChevronLeftIcon />
          </Button>
          <Button variant="secondary" isSquare aria-label={translate(messages.nextWeek)} onClick={() => turn(1)}>
            <ChevronRightIcon />
          </Button>
        </Turn>
      </SidePanelHeading>
      <ScrollBox scrollRef={scrollRef} refresh={+monday}>
        <Days>
          {days.map((date) => (
            <WeekDay key={+date} {...{ date, opened, open }} isToday={+date === +todaysDate!} />
          ))}
        </Days>
      </ScrollBox>
    </>
  )
})

interface WeekDayProps {
  date: DateTime
  isToday: boolean
  opened?: string
  open(item: CalendarItem): void
}

/** By itself, so that a change on one day draws no other. */
const WeekDay = observer(function WeekDay({ date, isToday, opened, open }: WeekDayProps) {
  const color = useService(DayStatusService).getDayStatus(date)?.color
  return (
    <Day status={color} aria-label={text(date, { weekday: 'long', month: 'long', day: 'numeric' })}>
      <DateColumn>
        <div aria-hidden aria-current={isToday ? 'date' : undefined}>
          <Paragraph level="micro">{text(date, { weekday: 'short' })}</Paragraph>
          <DayNumber weight="semibold">{date.day}</DayNumber>
        </div>
        <DayBadge color={color} />
      </DateColumn>
      <Items>
        {useService(CalendarData)
          .itemsOn(date)
          .map((item) => (
            <li key={item.id}>
              <ActivityCard
                item={item}
                orientation={CardOrientation.LandscapeSmall}
                ref={item.id === opened ? focusInPlace : undefined}
                onClick={() => open(item)}
              />
            </li>
          ))}
      </Items>
    </Day>
  )
})

const text = (date: DateTime, format: Intl.DateTimeFormatOptions) => date.toLocaleString(format, { locale: displayLanguage() })

const focusInPlace = (element: HTMLElement | null) => element?.focus({ preventScroll: true })

const Turn = kitElement('div')({ display: 'flex', gap: 8, marginInlineStart: 16 })

const Days = kitElement('ol')({ margin: 0, padding: '4px 16px 16px 8px', listStyle: 'none' })

const Day = kitElement('li')<{ status?: DayColor }>(({ status, theme: { mode } }) => ({
  display: 'flex',
  gap: 8,
  minHeight: 52,
  padding: '8px 0',
  '& + &': { borderTop: `1px solid ${paletteColorForMode('grey13', 'grey5', mode)}` },
  ...dayHighlight(status),
}))

const DateColumn = kitElement('div')(({ theme: { mode } }) => ({
  flex: 'none',
  width: 40,
  paddingTop: 4,
  textAlign: 'center',
  color: paletteColorForMode('grey6', 'grey10', mode),
}))

const DayNumber = kitElement(Paragraph)(({ theme: { mode } }) => ({
  width: 28,
  marginInline: 'auto',
  borderRadius: 14,
  lineHeight: '28px',
  '[aria-current] > &': { background: paletteColorForMode('grey2', 'white', mode), color: paletteColorForMode('white', 'grey2', mode) },
}))

const Items = kitElement('ul')({ display: 'grid', flex: 1, gap: 8, minWidth: 0, margin: 0, padding: 0, listStyle: 'none' })
