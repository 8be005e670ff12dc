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
   * The member looks at alternates, or did until the service went away. They stay loaded, as one answer of 503 to the question for them
   * already lets the service seem away: if they were loaded anew upon its return, they would ask again, and so on without end.
   */
  holdsAlternates: boolean
  choose: (view: WorkoutDetailsView) => void
  /** Where the control was in the window when the member last used it, in pixels. */
  lastTop: RefObject<number | null>
}

/** For observers: what the panel shows of an item, and what else it could show. */
export function useDetailsViews(model: RideDetailViewModel, isReadOnly: boolean, initialView?: WorkoutDetailsView): DetailsViews {
  const { groupWorkoutInfo, isComplete, isRide } = model
  const [chosen, choose] = useState(initialView ?? (groupWorkoutInfo ? Group : Details))
  const lastTop = useRef<number>(null)
  // The guide to alternates leads there by the window's address.
  const asked: WorkoutDetailsView | undefined = use(RouteHistoryContext).location.state?.workoutDetailsView
  const [known, setKnown] = useState(asked)
  if (asked !== known) {
    setKnown(asked)
    if (asked !== undefined) choose(asked)
  }
  // Only the web service knows them.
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

/** Only workouts of the catalogue do. */
function useHasAlternates({ workout, plannedActivity }: RideDetailViewModel): boolean {
  const { entityList } = useService(CyclingProgressionLevelService)
  if (!workout?.progressionLevel || plannedActivity?.isOpenRide) return false
  if (workout.isCustom || workout.isOutside || workout.isTest) return false
  const level = entityList.find(({ id }) => id === workout.progressionId)?.progressionLevel
  return workoutRecommendation(workout.type, workout.progressionLevel, level) !== WorkoutRecommendation['Not Recommended']
}

/** Lets the member choose among the views, if there are several. */
export const DetailsViewControl = observer(({ views }: { views: DetailsViews }) => {
  const { shown, offered, choose, lastTop } = views
  const { trackClick } = use(ScreenServicesContext)
  const box = useRef<HTMLDivElement>(null)
  // Each view scrolls by itself, so the control is another one now. It stays under the pointer, and keeps the focus.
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

/** The browser's own function would move the window's frame, too, which nobody could move back. */
function scrollTo(element: HTMLElement, top: number) {
  let area = element.parentElement
  while (area && !/auto|scroll/.test(getComputedStyle(area).overflowY)) area = area.parentElement
  area?.scrollBy({ top: element.getBoundingClientRect().top - top })
}
