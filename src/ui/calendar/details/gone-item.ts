import { when } from 'mobx'
import { useEffect } from 'react'
import { NavigationStore } from '../../kit/side-panel/navigation-store'
import { useService } from '../../shell/use-view-model'
import { CalendarData } from '../calendar-data'
import type { DetailsItem } from './models/factory'

/**
 * Closes the details of an item that disappears from the calendar, for example because it was deleted on another computer or its series
 * was changed. Saving changes in the open panel would bring it back.
 */
export function useLeaveGoneItem({ id }: DetailsItem) {
  const calendar = useService(CalendarData)
  const panels = useService(NavigationStore)
  useEffect(() => {
    const isOnCalendar = () => calendar.find(String(id)) !== null
    // Workouts and recommendations aren't on the calendar, so they can't disappear from it.
    if (!isOnCalendar()) return
    return when(
      () => !isOnCalendar(),
      () => {
        if (panels.showSidePanel && panels.props?.item?.id === id) panels.leaveSidePanel()
      },
    )
  }, [calendar, panels, id])
}
