import { HttpClient } from '../../src/api/http/client'
import { clockShift, shareClock } from '../../src/api/http/clock'
import { OnlineService } from '../../src/api/online'
import { OfflineAwareSender, RequestSender } from '../../src/api/request-sender'
import { ServerJudge } from '../../src/api/server-judge'
import { MessageBus } from '../../src/core/bus/message-bus'
import { MessageType } from '../../src/core/bus/message-type'
import { derived, one, ready, type Service } from '../../src/core/services'
import { translate } from '../../src/members/locale/catalog'
import { MemberService } from '../../src/members/member-service'
import { CalendarRecurrenceStore } from '../../src/planning/calendar-recurrence'
import { AppDbContext } from '../../src/planning/context'
import { INotices, type Notices } from '../../src/planning/scheduling/calendar-writer'
import { IPlanDialogs, type PlanDialogs } from '../../src/planning/scheduling/plan-adaptations'
import { coaching } from '../../src/planning/window-services'
import { FullSyncAction } from '../../src/sync/actions/full'
import { never, SyncComputer } from '../../src/sync/test-computer'
import { messages } from '../../src/ui/planning/messages'
import { offlineDialog } from '../../src/ui/shell/online/offline-dialog'
import { scheduling } from '../../src/windows/scheduling'
import { demoMember } from '../../standins/web-service/seeds/members'
import { openMainWindow } from './main-window'

/**
 * Simulates a computer with the application's main window. The demo member is signed in, and all data are synchronised with the web
 * service.
 */
export async function openCalendar(url: string, more: readonly Service[] = []) {
  const { username, password } = demoMember
  const computer = await SyncComputer.start(url)
  process.once('exit', () => computer.remove())
  const sync = new Sync(computer)
  await sync.run()

  /** Messages and dialogs that the member would have seen since they were last printed. */
  const said: string[] = []
  const notices: Notices = { show: (_, { text }) => said.push(translate(text)), hide() {} }
  const dialogs: PlanDialogs = {
    adaptPlan({ isDelete, planName, currentEnd, newEnd }) {
      const title = translate(isDelete ? messages.adaptTitle : messages.addTitle)
      said.push(isDelete ? title : `${title} ${planName}: ${currentEnd} -> ${newEnd}`)
      return () => {}
    },
  }
  const tellOffline = derived(OnlineService, (online) => () => {
    const { title, text } = offlineDialog(online, () => {})
    said.push(`${title}: ${text}`)
  })
  const services = await openMainWindow(computer.folder, await sync.memberId(), {
    folder: computer.folder,
    url,
    username,
    password,
    leases: computer.leases,
    services: [
      scheduling,
      coaching,
      [
        ready(notices, INotices),
        ready(dialogs, IPlanDialogs),
        one(OfflineAwareSender, [OnlineService, MessageBus, tellOffline], RequestSender),
      ],
      more,
    ],
  })
  const bus = services.get(MessageBus)
  shareClock(bus, clockShift())
  new ServerJudge(services.get(HttpClient), bus).init()
  services.get(OnlineService).init()
  sync.serve(bus)

  const db = services.get(AppDbContext)
  const members = services.get(MemberService)
  const series = services.get(CalendarRecurrenceStore)
  await Promise.all([db.plannedActivities.load(), db.calendarRecurrences.load(), db.annotations.load()])
  const activities = () => [...db.plannedActivities.whole!, ...series.plannedActivities]
  /** Lists everything that the member sees on the calendar from this week's Monday on, one line for each activity or note. */
  const lines = (weeks = 14) => {
    const monday = members.todaysDate!.startOf('week')
    return [...activities(), ...db.annotations.whole!]
      .filter(({ date }) => date >= monday && date < monday.plus({ weeks }))
      .map((item) => ({ at: item.renderDate, text: 'name' in item ? item.name : item.title }))
      .sort((a, b) => +a.at - +b.at || a.text.localeCompare(b.text))
      .map(({ at, text }) => `${at.toFormat('EEE dd MMM HH:mm').replace('00:00', '     ')} ${text}`)
  }
  return { services, sync, said, activities, lines }
}

/** The computer's process that synchronises data with the web service. It carries out one synchronisation after another. */
class Sync {
  isPaused = false
  readonly #worker
  #last: Promise<unknown> = Promise.resolve()

  constructor(computer: SyncComputer) {
    this.#worker = computer.startProcess()
  }

  run = () => (this.#last = this.#last.then(async () => new FullSyncAction(await this.#startRun()).run(never)))

  async memberId() {
    return (await this.#startRun()).settings.member.id
  }

  /** Completes when all requested synchronisations have ended. */
  async settled() {
    for (let awaited: unknown; awaited !== this.#last; ) await (awaited = this.#last)
  }

  /** Synchronises when the window asks for it, and tells the window which database rows were written. */
  serve(window: MessageBus) {
    const bus = this.#worker.services.get(MessageBus)
    for (const type of [MessageType.EntitiesSaved, MessageType.EntitiesDeleted]) {
      bus.subscribe(type, (change) => void window.publish(change))
    }
    for (const type of [MessageType.SyncExecuteFull, MessageType.SyncPlannedActivities]) {
      window.subscribe(type, async (_, reply) => {
        if (!this.isPaused) await this.run()
        reply?.({ type: MessageType.Simple, message: 'success' })
      })
    }
  }

  #startRun() {
    return this.#worker.startRun(demoMember.username, demoMember.password)
  }
}
