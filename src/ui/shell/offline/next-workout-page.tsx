import { observer } from 'mobx-react-lite'
import { use, useEffect, useState } from 'react'
import { WorkoutStore } from '../../../domain/workouts/stores'
import { ActivityType } from '../../../enums/activity'
import { displayLanguage, translate } from '../../../members/locale/catalog'
import { MemberService } from '../../../members/member-service'
import { CalendarRecurrenceStore } from '../../../planning/calendar-recurrence'
import { offlineWorkout, selectNextWorkout } from '../../../planning/next-workout'
import { PlannedActivityService } from '../../../planning/planned-activities'
import type { PlannedActivity } from '../../../planning/planned-activity'
import { Button } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { Heading, Paragraph } from '../../kit/text'
import { paletteColorForMode } from '../../kit/tokens'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import type { EmbeddedPage } from '../hosted-page/embedded-pages'
import { useService } from '../use-view-model'
import { messages } from './messages'
import { useWayBack } from './way-back'

/** While the web application can't be reached, members can still ride what they have planned. */
export const OfflineNextWorkoutPage = observer(({ page }: { page: EmbeddedPage }) => {
  useWayBack(page)
  const { todaysDate } = useService(MemberService)
  const [planned, series, workouts] = [useService(PlannedActivityService), useService(CalendarRecurrenceStore), useService(WorkoutStore)]
  const [isKnown, setKnown] = useState(false)
  useEffect(() => {
    void Promise.all([planned, series, workouts].map((rows) => rows.load())).then(() => setKnown(true))
  }, [planned, series, workouts])
  if (!isKnown || !todaysDate) return null
  const next = selectNextWorkout(planned.entityList, series.plannedActivities, todaysDate)
  return (
    <Middle>
      <Box>
        {next ? (
          <NextWorkout activity={offlineWorkout(next, workouts, todaysDate)} />
        ) : (
          <Paragraph>{translate(messages.nothing)}</Paragraph>
        )}
      </Box>
    </Middle>
  )
})

const NextWorkout = observer(({ activity }: { activity: PlannedActivity }) => {
  const route = use(RouteHistoryContext)
  const { todaysDate } = useService(MemberService)
  const { id, name, date, type, workoutId, isOpenRide, isUnrevealed } = activity
  const isToday = +date === +todaysDate!
  const isRidden = isToday && workoutId !== null && type === ActivityType.Cycling && !isOpenRide && !isUnrevealed
  return (
    <>
      <Heading level={6} tag="h1">
        {translate(isToday ? messages.today : messages.next)}
      </Heading>
      <Paragraph>{date.toLocaleString({ weekday: 'long', month: 'long', day: 'numeric' }, { locale: displayLanguage() })}</Paragraph>
      {!isUnrevealed && (
        <Heading level={4} tag="h2">
          {name}
        </Heading>
      )}
      {isRidden && (
        <Button level="large" onClick={() => route.push(`/workoutplayer/${workoutId}?plannedActivityId=${id}`)}>
          {translate(messages.load)}
        </Button>
      )}
    </>
  )
})

const Middle = kitElement('div')({ flex: 1, overflowY: 'auto', padding: '63px 24px 24px' })

const Box = kitElement('section')(({ theme }) => ({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  gap: 16,
  maxWidth: 600,
  marginInline: 'auto',
  padding: 32,
  border: `1px solid ${paletteColorForMode('grey13', 'grey6', theme.mode)}`,
  borderRadius: 8,
  overflowWrap: 'anywhere',
  textAlign: 'center',
}))
