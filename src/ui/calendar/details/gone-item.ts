import { when } from 'mobx'
import { useEffect } from 'react'
import { NavigationStore } from '../../kit/side-panel/navigation-store'
import { useService } from '../../shell/use-view-model'
import { CalendarData } from '../calendar-data'
import type { DetailsItem } from './models/factory'

/**
 * Leaves the details of an item that goes from the calendar while they are open: it was deleted, perhaps on another computer, or the series
 * of this day has become another one. Changes made here would bring the item back.
 */
export function useLeaveGoneItem({ id }: DetailsItem) {
  const calendar = useService(CalendarData)
  const panels = useService(NavigationStore)
  useEffect(() => {
    const isOnCalendar = () => calendar.find(String(id)) !== null
    // Workouts and proposals never were.
    if (!isOnCalendar()) return
    return when(
      () => !isOnCalendar(),
      () => {
        if (panels.showSidePanel && panels.props?.item?.id === id) panels.leaveSidePanel()
      },
    )
  }, [calendar, panels, id])
}
