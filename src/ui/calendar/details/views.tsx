import { observer } from 'mobx-react-lite'
import { type RefObject, use, useEffect, useRef, useState } from 'react'
import { WebOnlineService } from '../../../api/web-online'
import { CyclingProgressionLevelService } from '../../../domain/progression/levels'
import { workoutRecommendation } from '../../../domain/workouts/recommendation'
import { WorkoutRecommendation } from '../../../enums/progression'
import { translate } from '../../../members/locale/catalog'
import { SegmentedControl } from '../../kit/fields/segmented-control'
import { RouteHistoryContext } from '../../kit/window-frame/routes'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { WorkoutDetailsView } from '../../shell/addresses'
import { useService } from '../../shell/use-view-model'
import { messages } from './messages'
import type { RideDetailViewModel } from './models/ride-detail'

const { Details, Group, Alternates } = WorkoutDetailsView

const names: Partial<Record<WorkoutDetailsView, { text: string; click: string }>> = {
  [Details]: { text: messages.details, click: 'details' },
  [Group]: { text: messages.groupInfo, click: 'group_info' },
  [Alternates]: { text: messages.alternates, click: 'alternates' },
}

export interface DetailsViews {
  shown: WorkoutDetailsView
  offered: readonly WorkoutDetailsView[]
  /**
   * True while the member looks at the list of alternate workouts, even if the web service goes offline meanwhile. The list is then hidden
   * instead of removed: a 503 response to its own request counts as offline, and a new list would repeat that request, and so on endlessly.
   */
  holdsAlternates: boolean
  choose: (view: WorkoutDetailsView) => void
  /** Where the buttons that switch between views were when the member last used them: pixels from the top of the window. */
  lastTop: RefObject<number | null>
}

/**
 * React hook that returns which view of a details panel is shown (details, group or alternate workouts), and which others are available.
 * Call it in a MobX observer.
 */
export function useDetailsViews(model: RideDetailViewModel, isReadOnly: boolean, initialView?: WorkoutDetailsView): DetailsViews {
  const { groupWorkoutInfo, isComplete, isRide } = model
  const [chosen, choose] = useState(initialView ?? (groupWorkoutInfo ? Group : Details))
  const lastTop = useRef<number>(null)
  // The state of the window's address can say which view to show. The card that introduces alternate workouts to members uses this.
  const asked: WorkoutDetailsView | undefined = use(RouteHistoryContext).location.state?.workoutDetailsView
  const [known, setKnown] = useState(asked)
  if (asked !== known) {
    setKnown(asked)
    if (asked !== undefined) choose(asked)
  }
  // The view with alternate workouts needs the web service, as only that knows them.
  const { isOnline } = useService(WebOnlineService)
  const hasAlternates = useHasAlternates(model)
  const other = groupWorkoutInfo ? Group : hasAlternates && isOnline ? Alternates : null
  const offered = isReadOnly || isComplete || isRide || other === null ? [] : [Details, other]
  const shown = offered.includes(chosen) ? chosen : Details
  const [held, hold] = useState(false)
  const holdsAlternates = hasAlternates && chosen === Alternates && (held || shown === Alternates)
  if (holdsAlternates !== held) hold(holdsAlternates)
  return { shown, offered, holdsAlternates, choose, lastTop }
}

/** True if there are alternates to the workout. Only workouts from the catalogue have some. */
function useHasAlternates({ workout, plannedActivity }: RideDetailViewModel): boolean {
  const { entityList } = useService(CyclingProgressionLevelService)
  if (!workout?.progressionLevel || plannedActivity?.isOpenRide) return false
  if (workout.isCustom || workout.isOutside || workout.isTest) return false
  const level = entityList.find(({ id }) => id === workout.progressionId)?.progressionLevel
  return workoutRecommendation(workout.type, workout.progressionLevel, level) !== WorkoutRecommendation['Not Recommended']
}

/**
 * Buttons with which the member switches between the views of a details panel: details, group and alternate workouts. Hidden if there's
 * only one.
 */
export const DetailsViewControl = observer(({ views }: { views: DetailsViews }) => {
  const { shown, offered, choose, lastTop } = views
  const { trackClick } = use(ScreenServicesContext)
  const box = useRef<HTMLDivElement>(null)
  // Each view has its own copy of these buttons. After a switch, the new copy moves to where the old one was, and takes the focus.
  useEffect(() => {
    if (lastTop.current === null || !box.current) return
    scrollTo(box.current, lastTop.current)
    box.current.querySelector<HTMLElement>(':checked')?.focus({ preventScroll: true })
  }, [lastTop])
  if (!offered.length) return null
  return (
    <div ref={box} id={offered.includes(Alternates) ? 'alternatesGuideTarget' : undefined}>
      <SegmentedControl aria-label={translate(messages.views)}>
        {offered.map((view) => (
          <SegmentedControl.Item
            key={view}
            label={translate(names[view]!.text)}
            isChecked={view === shown}
            onChange={() => {
              lastTop.current = box.current!.getBoundingClientRect().top
              trackClick(names[view]!.click)
              choose(view)
            }}
          />
        ))}
      </SegmentedControl>
    </div>
  )
})

/**
 * Scrolls the panel until the element is `top` pixels below the window's upper edge. `scrollIntoView` would also move the window's content,
 * which members couldn't move back.
 */
function scrollTo(element: HTMLElement, top: number) {
  let area = element.parentElement
  while (area && !/auto|scroll/.test(getComputedStyle(area).overflowY)) area = area.parentElement
  area?.scrollBy({ top: element.getBoundingClientRect().top - top })
}
