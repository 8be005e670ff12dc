/*
 * Shows the planned activity that a ride or another activity has completed, and lets the member
 * change that match. Two entry components reduce their input to an id, a day and the present
 * match, and pass a card or a list of facts to a common box. The box lists the planned activities
 * of that day in a menu, and `useMatching` saves the choice: it releases the old match first, then
 * claims the new one, and restores the old one if the claim fails. The displayed match comes from
 * the props, so it changes when the underlying data does.
 */
import type { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { type ReactNode, use, useState } from 'react'
import type { Activity } from '../../domain/activities/activity'
import { durationToClockParts, formatDuration } from '../../domain/helpers/dates'
import { trainingZoneNames } from '../../domain/progression/zones'
import type { WorkoutRecord } from '../../domain/rides/workout-record'
import { AspectRatio } from '../../domain/workouts/file-paths'
import { ActivityType } from '../../enums/activity'
import { RequestStatus } from '../../enums/services'
import { translate } from '../../members/locale/catalog'
import { MemberService } from '../../members/member-service'
import { ISyncService } from '../../members/sync-requests'
import type { PlannedActivity } from '../../planning/planned-activity'
import { CalendarSchedulingService } from '../../planning/scheduling/calendar-scheduling-service'
import { CalendarData } from '../calendar/calendar-data'
import { Card, CardOrientation } from '../calendar/cards/card'
import { calendarItemActivityType, cardMetaLines, workoutItemType } from '../calendar/cards/figures'
import { useItemPicture } from '../calendar/cards/pictures'
import { formPlace, planFormOf } from '../calendar/details/forms'
import { openDetails } from '../calendar/details/open'
import { Button } from '../kit/buttons'
import { EditIcon } from '../kit/icons/icons'
import { InlineElementText } from '../kit/inline-element-text'
import { kitElement } from '../kit/kit-element'
import { MenuButton, MenuDivider, MenuItem } from '../kit/menu'
import { NavigationStore } from '../kit/side-panel/navigation-store'
import { LoadingSpinner } from '../kit/spinner'
import { Heading, HorizontalRule, Paragraph } from '../kit/text'
import { currentTheme } from '../kit/theme/theme'
import { paletteColorForMode } from '../kit/tokens'
import { ScreenServicesContext } from '../kit/window-frame/screen-services'
import { runIfOnline } from '../shell/online/when-online'
import { ModalService } from '../shell/service-modal/modal-service'
import { useService } from '../shell/use-view-model'
import { associationMessages as messages } from './messages'

/** Shows which planned activity a ride has completed. The member can choose another one of that day, or none. */
export const RideAssociationList = observer(({ ride }: { ride: WorkoutRecord }) => {
  const matched = ride.matchedActivity ?? null
  return (
    <Association done={{ id: ride.id, day: ride.renderDate, matched }} none={messages.noRide} unplanned={messages.unplannedRide}>
      {matched && <MatchedCard activity={matched} ride={ride} />}
    </Association>
  )
})

/** Shows which planned activity a run, a swim or another activity has completed, and lets the member change it. */
export const ActivityAssociation = observer(({ activity }: { activity: Activity }) => {
  const matched = activity.matchedPlannedActivity ?? null
  // The day depends on the time zone: 23:30 UTC on a Monday is 01:30 on Tuesday at UTC+2. Without
  // the conversion, the menu could offer the activities of the wrong day.
  const day = activity.dateTime.setZone(useService(MemberService).timezoneId)
  return (
    <Association done={{ id: activity.id, day, matched }} none={messages.noActivity} unplanned={messages.unplannedActivity}>
      {matched && <MatchedFacts activity={matched} />}
    </Association>
  )
})

/**
 * What the box needs to know about a completed ride or activity, whichever of the two it is.
 */
interface Done {
  id: string
  /**
   * Selects which planned activities the menu offers.
   */
  day: DateTime
  matched: PlannedActivity | null
}

interface AssociationProps {
  done: Done
  /** Text that says that the ride or activity has completed no planned one. */
  none: string
  /**
   * Message id for the menu entry that removes the match. `InlineElementText` receives it
   * untranslated, together with the underlined element to insert.
   */
  unplanned: string
  children: ReactNode
}

const Association = observer(({ done, none, unplanned, children }: AssociationProps) => {
  const { id, day, matched } = done
  const { isUpdating, choose, markUnplanned } = useMatching(done)
  const planned = useService(CalendarData).plannedOn(day)
  // The check mark compares `workoutRecordId` with the id of this ride or activity. The entry that
  // removes the match exists only while there is one, and `markUnplanned` relies on that.
  const entries = (
    <>
      <MenuTitle level="small">{translate(messages.associateWith)}</MenuTitle>
      {planned.map((activity) => (
        <MenuItem key={activity.id} isChecked={activity.workoutRecordId === id} onClick={() => choose(activity)}>
          {nameOf(activity)}
        </MenuItem>
      ))}
      {matched && (
        <>
          <MenuDivider />
          <MenuItem automationId="markAsUnplannedButton" onClick={markUnplanned}>
            <InlineElementText id={unplanned} components={[<u key="name" />]} />
          </MenuItem>
        </>
      )}
    </>
  )
  // During an update the menu button is disabled and the cover lies over the box, so a second
  // change can't start from here before the first has ended.
  return (
    <Box aria-busy={isUpdating}>
      {children}
      <Bar>
        {!matched && (
          <Paragraph level="small" data-testid="noAssociationText">
            {translate(none)}
          </Paragraph>
        )}
        {matched && <EditOriginal activity={matched} />}
        {planned.length > 0 && (
          <MenuButton variant="secondary" placement="top-end" entries={entries} disabled={isUpdating}>
            {translate(matched ? messages.change : messages.match)}
          </MenuButton>
        )}
      </Bar>
      {isUpdating && (
        <Cover>
          <LoadingSpinner variant="overlay" />
        </Cover>
      )}
    </Box>
  )
})

/**
 * Returns functions that set which planned activity a ride has completed. The member is asked before a planned activity is taken from
 * another ride. If the choice can't be saved, the previous one is restored.
 */
function useMatching({ id, matched }: Done) {
  const scheduling = useService(CalendarSchedulingService)
  const sync = useService(ISyncService)
  const modals = useService(ModalService)
  const { trackClick } = use(ScreenServicesContext)
  const [isUpdating, setUpdating] = useState(false)
  // Links the activity to a ride, or releases it if `rideId` is null. Returns false after an
  // error, which it has then already shown in a banner, so callers only decide whether to go on.
  const save = async (activity: PlannedActivity, rideId: string | null) => {
    const { status, error } = await scheduling.updateActivityMatch(activity, rideId)
    if (status === RequestStatus.Error) scheduling.displayErrorBanner(String(error))
    return status !== RequestStatus.Error
  }
  // The flag spans the whole work, including a possible restore, so the spinner doesn't vanish
  // between the separate saves.
  const update = async (work: () => Promise<unknown>) => {
    setUpdating(true)
    await work()
    setUpdating(false)
  }
  // For a ride matched with A, choosing B saves A with null and then B with the ride's id. If B is
  // refused, A gets the id back.
  const match = (activity: PlannedActivity) =>
    update(async () => {
      // If the release fails, nothing has changed yet, so there is nothing to restore.
      if (matched && !(await save(matched, null))) return
      // The resync follows a successful claim and isn't awaited, so the spinner ends without it.
      if (await save(activity, id)) void sync.resyncRide(id)
      else if (matched) await scheduling.updateActivityMatch(matched, id)
    })
  const askToReassign = (activity: PlannedActivity) =>
    modals.openModal({
      title: translate(messages.reassignTitle),
      text: translate(messages.reassignText, { name: nameOf(activity) }),
      primaryActionText: translate(messages.reassign),
      primaryAction: () => {
        // The dialog closes before saving starts, and progress is then shown on the box.
        modals.closeModal()
        void match(activity)
      },
      secondaryActionText: translate(messages.cancel),
      // Declining is tracked as a click and saves nothing.
      secondaryAction: () => {
        trackClick('cancel')
        modals.closeModal()
      },
    })
  const choose = (activity: PlannedActivity) => {
    // The present match has a `workoutRecordId` too, so without this check the member would be
    // asked to take it from its own ride.
    if (activity.workoutRecordId === id) return
    // Null means that no ride has completed the activity, so it can be claimed without asking.
    runIfOnline(() => (activity.workoutRecordId === null ? void match(activity) : askToReassign(activity)))
  }
  // `matched` can't be null here, because the menu entry that calls this is rendered only for a
  // match.
  return { isUpdating, choose, markUnplanned: () => runIfOnline(() => void update(() => save(matched!, null))) }
}

/**
 * Returns the name of a planned activity. A ride without a workout has its own name, although it may still store a workout. For a workout
 * that the member may see only on its day, only the training zone is named.
 */
function nameOf({ isOpenRide, workout, name, isComplete, shouldShowUnrevealedAiCard, aiWorkoutDetails }: PlannedActivity): string {
  // This comes first because such a ride may still hold a workout, whose name would otherwise win.
  if (isOpenRide) return name
  // The zone replaces the name only until the activity is complete. The details must be present
  // whenever the card counts as unrevealed.
  const zone = shouldShowUnrevealedAiCard && !isComplete && trainingZoneNames(aiWorkoutDetails!.progressionId)
  // Without a zone, the name of the workout is used, or the activity's own name if it has no
  // workout.
  return zone || (workout?.name ?? name)
}

/**
 * Button that edits the planned activity. It's hidden for workouts, which are edited in the catalogue, and for rides without a workout,
 * which have nothing more to edit.
 */
const EditOriginal = observer(({ activity }: { activity: PlannedActivity }) => {
  const panels = useService(NavigationStore)
  const { trackClick } = use(ScreenServicesContext)
  // This return stays below the calls above it, since React needs hooks to run in the same order
  // on every render.
  if (activity.workoutId !== null || activity.isOpenRide) return null
  const open = () => {
    trackClick('edit')
    // The form and its props depend on the activity: a race, for example, opens the form for
    // races.
    const { component, props } = planFormOf(activity)
    panels.openSlideOut(component, props, formPlace)
  }
  return (
    <Button variant="secondary" onClick={open}>
      <EditIcon />
      {translate(messages.editOriginal)}
    </Button>
  )
})

/** Card of the planned activity that the ride has completed. It opens the details of the workout, from which the member can return. */
const MatchedCard = observer(({ activity, ride }: { activity: PlannedActivity; ride: WorkoutRecord }) => {
  const panels = useService(NavigationStore)
  const { getProgressionName } = currentTheme()
  const { type, racePriority: race, openType, isOpenRide, originalWorkout, estimatedTss, duration, notes } = activity
  // Null for a ride without a workout, even if one is stored. The picture, the progression and the
  // click below all depend on this value.
  const workout = (!isOpenRide && activity.workout) || null
  const isOutside = workout?.isOutside
  // An outside workout that replaced another shows the picture of the original. An inside workout
  // keeps its own, even if it has an original.
  const { picture, onError } = useItemPicture({ workout: (isOutside && originalWorkout) || workout, isOutside }, AspectRatio.Normal)
  const variant = calendarItemActivityType({
    type: workout ? workoutItemType : type,
    race,
    workout,
    workoutRecord: ride,
    hasProgressionData: !!workout,
    openRideType: openType,
  })
  // A ride without a workout shows no TSS. Otherwise the estimate is rounded, so 54.6 becomes 55.
  const figures = { duration: durationToClockParts(duration), tss: isOpenRide ? null : Math.round(estimatedTss), isMetric: true }
  // Remembers the side panel as it is at this render. The details receive it as the place to which
  // the member returns.
  const { component, props, config } = panels.getSnapshot().sidePanel
  // Without a workout there are no details to open, so the card gets no click handler and no hover
  // effect.
  const open = workout ? () => void openDetails(workout, { panels, back: { component, props, config } }) : undefined
  return (
    <Card variant={variant} orientation={CardOrientation.LandscapeSmall} racePriority={race || null} onClick={open} noHover={!open}>
      <Card.Main>
        <Card.Image src={workout ? picture?.src : undefined} onError={onError} />
        <Card.Body>
          <Card.BodyTopRow>
            <Card.Title>
              <span data-testid="matchedActivityName">{nameOf(activity)}</span>
            </Card.Title>
            <Card.Icons />
          </Card.BodyTopRow>
          <Card.Meta
            progressionName={workout?.progressionId ? getProgressionName(workout.progressionId) : null}
            progressionLevel={workout?.progressionLevel}
          />
          <Card.Data data={cardMetaLines(figures, type)} />
        </Card.Body>
      </Card.Main>
      {notes && (
        <Card.Footer>
          <Notes level="small">{notes}</Notes>
        </Card.Footer>
      )}
    </Card>
  )
})

/**
 * Plain counterpart of the card, for activities other than rides.
 */
const MatchedFacts = observer(({ activity }: { activity: PlannedActivity }) => {
  const { type, duration, estimatedTss, totalWorkingSets, notes } = activity
  // Strength training is measured in sets instead of TSS, and its duration is left out if it is
  // zero. Other types show their duration even then.
  const isStrength = type === ActivityType.StrengthTraining
  const fact = (value: string | number, text: string) => (
    <div>
      <Paragraph weight="semibold">{value}</Paragraph>
      <Paragraph level="micro">{translate(text)}</Paragraph>
    </div>
  )
  return (
    <Facts>
      <Heading level={8} tag="h3" data-testid="matchedActivityName">
        {nameOf(activity)}
      </Heading>
      <FactRow>
        {!(isStrength && duration.toMillis() === 0) && fact(formatDuration(duration), messages.estimatedDuration)}
        {isStrength ? fact(totalWorkingSets, messages.sets) : fact(Math.round(estimatedTss), messages.estimatedTss)}
      </FactRow>
      {notes && (
        <>
          <HorizontalRule />
          <Notes level="small">{notes}</Notes>
        </>
      )}
    </Facts>
  )
})

/**
 * The relative position makes this box the area that `Cover` fills.
 */
const Box = kitElement('section')({ position: 'relative' })

/**
 * The minimum height keeps the bar equally tall when it holds just the text and no button.
 */
const Bar = kitElement('div')({
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'center',
  justifyContent: 'space-between',
  gap: 8,
  minHeight: 40,
  marginTop: 8,
})

/**
 * Lies over the whole box and catches clicks on the card beneath it while a change is being saved.
 */
const Cover = kitElement('div')({
  position: 'absolute',
  inset: 0,
  display: 'grid',
  placeItems: 'center',
  borderRadius: 4,
  background: 'rgba(46,46,46,0.8)',
})

const MenuTitle = kitElement(Paragraph)({ padding: '4px 16px 8px' })

/**
 * Keeps the line breaks that were typed in the notes, and breaks long words or links that would
 * overflow the card.
 */
const Notes = kitElement(Paragraph)({ overflowWrap: 'anywhere', whiteSpace: 'pre-line' })

const Facts = kitElement('div')(({ theme: { mode } }) => ({
  display: 'grid',
  gap: 12,
  padding: 12,
  border: `1px solid ${paletteColorForMode('grey13', 'grey6', mode)}`,
}))

const FactRow = kitElement('div')({ display: 'flex', gap: 24, fontVariantNumeric: 'tabular-nums' })
