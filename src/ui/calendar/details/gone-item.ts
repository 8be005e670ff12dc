import { when } from 'mobx'
import { useEffect } from 'react'
import { NavigationStore } from '../../kit/side-panel/navigation-store'
import { useService } from '../../shell/use-view-model'
import { CalendarData } from '../calendar-data'
import type { DetailsItem } from './models/factory'

/**
 * Closes the details panel when its activity disappears from the calendar, for example because it was deleted on another computer.
 * Otherwise, saving changes in the panel would bring the activity back.
 */
export function useLeaveGoneItem({ id }: DetailsItem) {
  const calendar = useService(CalendarData)
  const panels = useService(NavigationStore)
  useEffect(() => {
    const isOnCalendar = () => calendar.find(String(id)) !== null
    // Only activities on the calendar can disappear from it. The panel also shows workouts and recommendations, which stay open.
    if (!isOnCalendar()) return
    return when(
      () => !isOnCalendar(),
      () => {
        if (panels.showSidePanel && panels.props?.item?.id === id) panels.leaveSidePanel()
      },
    )
  }, [calendar, panels, id])
}
