import { DateTime } from 'luxon'
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import type { MessageBus } from '../../core/bus/message-bus'
import { MessageType } from '../../core/bus/message-type'
import type { ItemToOpen } from '../../core/hosted-page'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { WorkoutStore } from '../../domain/workouts/stores'
import { translate } from '../../members/locale/catalog'
import type { SyncRequests } from '../../members/sync-requests'
import type { WorkoutDownloader } from '../../sync/workout-downloader'
import { kitElement } from '../kit/kit-element'
import type { NavigationStore } from '../kit/side-panel/navigation-store'
import { SidePanelHeading } from '../kit/side-panel/panel-heading'
import { LoadingSpinner } from '../kit/spinner'
import { Paragraph } from '../kit/text'
import type { CalendarData } from './calendar-data'
import { type DetailsItem, openDetails } from './details/open'
import { messages } from './messages'
import { openWeek } from './week-panel'

/**
 * Opens the details panel of a workout or activity when the calendar or the workout library asks for it. These are hosted web pages, which
 * have no panels of their own.
 */
export class PageRequests {
  constructor(
    private readonly messageBus: Pick<MessageBus, 'subscribe'>,
    private readonly calendar: Pick<CalendarData, 'find'>,
    private readonly workouts: Pick<WorkoutStore, 'getOrFetch'>,
    private readonly downloader: Pick<WorkoutDownloader, 'downloadWorkoutData'>,
    private readonly sync: Pick<SyncRequests, 'syncFull'>,
    private readonly panels: NavigationStore,
    private readonly log: TaggedLogger,
  ) {}

  listen(): () => void {
    return this.messageBus.subscribe(MessageType.WebViewMessage, ({ data }) => {
      if (data.msg === 'open-item') this.open(data.info)
    })
  }

  open(request: ItemToOpen) {
    const { id, workoutId, day } = request
    const date = typeof day === 'string' ? DateTime.fromISO(day, { zone: 'utc' }) : null
    if (typeof id === 'string') {
      this.#show(
        () => this.calendar.find(id),
        () => this.sync.syncFull(),
      )
    } else if (Number.isInteger(workoutId)) {
      this.#show(
        () => this.workouts.getOrFetch(workoutId as number),
        () => this.downloader.downloadWorkoutData(workoutId as number),
      )
    } else if (date?.isValid) openWeek(this.panels, { day: date })
    else this.log.logWithIndexing(`A page asked for something unknown: ${JSON.stringify(request)}`)
  }

  #show(find: AwaitedItemProps['find'], fetch: () => Promise<unknown>) {
    const item = find()
    if (item) return void openDetails(item, { panels: this.panels })
    const bring = () => fetch().catch((error) => this.log.logWithIndexing(`Not fetched: ${describeError(error)}`))
    this.panels.openSidePanel(AwaitedItem, { find, bring, panels: this.panels }, { size: 'large' })
  }
}

interface AwaitedItemProps {
  find(): DetailsItem | null
  /** Loads the workout or activity that the panel will show. If that fails, it resolves nevertheless, and the panel says so. */
  bring(): Promise<unknown>
  panels: NavigationStore
}

/**
 * Panel that waits for a workout or activity that isn't loaded yet. The details open when it arrives, unless the member has closed the
 * panel.
 */
const AwaitedItem = observer(({ find, bring, panels }: AwaitedItemProps) => {
  const item = find()
  const [isAwaited, setAwaited] = useState(true)
  useEffect(() => {
    let isShown = true
    void bring().then(() => isShown && setAwaited(false))
    return () => {
      isShown = false
    }
  }, [bring])
  useEffect(() => {
    if (item) void openDetails(item, { panels })
  }, [item, panels])
  return (
    <>
      <SidePanelHeading headline={translate(messages.opening)} />
      <Middle role="status">{isAwaited || item ? <LoadingSpinner /> : <Paragraph>{translate(messages.unknownItem)}</Paragraph>}</Middle>
    </>
  )
})

const Middle = kitElement('div')({ display: 'grid', placeItems: 'center', flex: 1, padding: 40, textAlign: 'center' })
