import { DateTime } from 'luxon'
import { makeAutoObservable, observableRef, runInAction } from 'mobx'
import type { SignalREndpoint } from '../../../../api/endpoints/signalr'
import { OfflineWriteBlocked, type RequestSender } from '../../../../api/request-sender'
import { type Clock, systemClock } from '../../../../core/clock'
import { WebMessageName as Name } from '../../../../enums/services'
import type { SyncRequests } from '../../../../members/sync-requests'
import { type HubMessage, HubStatus, type WebMessageBus } from '../../../../sync/hub'

/** Status of a planned activity in the messages that the web service pushes to the application. */
export enum HubActivityStatus {
  Unscheduled = 0,
  Scheduled = 1,
  InProgress = 2,
  Complete = 3,
  Skipped = 4,
  Failed = 5,
}

export enum AiProcessingStatus {
  NotStarted = 0,
  InProgress = 1,
  Success = 2,
  Failed = 3,
  Cancelled = 4,
}

/** Names of the messages that administrators can simulate. */
export const testedKinds = [
  Name.TestParams,
  Name.ActivityProcessingComplete,
  Name.WorkoutSyncStatus,
  Name.PlannedActivityStatusChanged,
  Name.MemberPersonalRecordsUpdated,
] as const
export type TestedKind = (typeof testedKinds)[number]

/** What the administrator has typed into the form for a test message. Each kind of message uses some of the fields. */
export interface HubTestForm {
  kind: TestedKind
  activityGuid: string
  activityId: string
  /** A date such as "2026-03-04". */
  date: string
  isRecurring: boolean
  status: HubActivityStatus | null
  workoutId: string
  aiStatus: AiProcessingStatus | null
  improvement: string
}

type SortField = 'name' | 'created' | 'sent'

/** Lists the messages that the web service pushes to the application, and creates test messages. */
export class HubTestViewModel {
  form: HubTestForm = {
    kind: Name.TestParams,
    activityGuid: '',
    activityId: '',
    date: '',
    isRecurring: false,
    status: null,
    workoutId: '',
    aiStatus: null,
    improvement: '',
  }
  /** All messages since the page was opened, in the order of their arrival. */
  messages: readonly HubMessage[] = []
  sortField: SortField = 'created'
  isDescending = true
  /** Filters the list by the name of the message. Null shows all messages. */
  onlyName: string | null = null
  readonly #unsubscribe: () => void

  constructor(
    private readonly hub: WebMessageBus,
    private readonly endpoint: Pick<SignalREndpoint, 'test'>,
    private readonly sender: RequestSender,
    private readonly sync: Pick<SyncRequests, 'resyncRide'>,
    private readonly clock: Clock = systemClock,
  ) {
    makeAutoObservable<this, 'hub' | 'endpoint' | 'sender' | 'sync' | 'clock'>(
      this,
      {
        form: observableRef,
        messages: observableRef,
        hub: false,
        endpoint: false,
        sender: false,
        sync: false,
        clock: false,
        dispose: false,
      },
      { autoBind: true },
    )
    this.#unsubscribe = hub.subscribeToAllMessages((message) => this.take(message))
  }

  dispose() {
    this.#unsubscribe()
  }

  get status(): string {
    return HubStatus[this.hub.status] ?? 'Unknown'
  }

  get isConnected(): boolean {
    return this.hub.status === HubStatus.Connected
  }

  get environment(): string {
    return this.hub.environmentName
  }

  get names(): string[] {
    return [...new Set(this.messages.map(({ name }) => name))].sort()
  }

  get shownMessages(): HubMessage[] {
    const { sortField, isDescending, onlyName } = this
    const rank = ({ [sortField]: value = '' }: HubMessage) => (sortField === 'name' ? value : Date.parse(value) || 0)
    const compare = (a: HubMessage, b: HubMessage) => (rank(a) < rank(b) ? -1 : rank(a) > rank(b) ? 1 : 0)
    return this.messages
      .filter(({ name }) => onlyName === null || name === onlyName)
      .toSorted((a, b) => (isDescending ? -1 : 1) * compare(a, b))
  }

  /**
   * Whether the test message can be sent: the connection to the web service is open, and all fields that this kind of message needs are
   * filled in.
   */
  get canSend(): boolean {
    const { kind, activityGuid, activityId, date, status } = this.form
    const needs: Record<TestedKind, boolean> = {
      [Name.TestParams]: true,
      [Name.ActivityProcessingComplete]: activityGuid.trim() !== '' && !Number.isNaN(Number.parseInt(activityId, 10)),
      [Name.WorkoutSyncStatus]: activityGuid.trim() !== '' && DateTime.fromISO(date).isValid,
      [Name.PlannedActivityStatusChanged]: activityGuid.trim() !== '' && status !== null,
      [Name.MemberPersonalRecordsUpdated]: true,
    }
    return this.isConnected && needs[kind]
  }

  change(changes: Partial<HubTestForm>) {
    this.form = { ...this.form, ...changes }
  }

  sortBy(field: SortField) {
    this.isDescending = field === this.sortField && !this.isDescending
    this.sortField = field
  }

  show(name: string | null) {
    this.onlyName = name
  }

  clear() {
    this.messages = []
  }

  connect(): Promise<void> {
    return this.hub.start()
  }

  /** Adds a sample message to the list, without sending anything. */
  addTestMessage() {
    this.add(
      this.message(Name.TestParams, { test: true, timestamp: this.now(), message: 'This is a test message to verify UI functionality' }),
    )
  }

  /**
   * Sends a test message to the web service, which pushes it back to the application. Most kinds of messages can't be sent and are only
   * added to the list.
   */
  async send(): Promise<void> {
    const { kind } = this.form
    if (kind !== Name.TestParams) return this.add(this.message(kind, this.paramsOf(kind)))
    const message = this.message(kind, { message: 'Test message from desktop app', timestamp: this.now() })
    try {
      await this.sender.send(() => this.endpoint.test(message))
    } catch (error) {
      // `OfflineWriteBlocked` needs no handling: the administrator has already been told that the web service can't be reached.
      if (!(error instanceof OfflineWriteBlocked)) throw error
    }
  }

  private take(message: HubMessage) {
    this.add(message)
    const { guid } = (message.params ?? {}) as { guid?: unknown }
    if (message.name === Name.ActivityProcessingComplete && typeof guid === 'string') void this.sync.resyncRide(guid)
  }

  private add(message: HubMessage) {
    runInAction(() => {
      this.messages = [...this.messages, message]
    })
  }

  private paramsOf(kind: Exclude<TestedKind, Name.TestParams>): object {
    const { activityGuid: guid, activityId, isRecurring, status, workoutId, aiStatus, improvement } = this.form
    const day = DateTime.fromISO(this.form.date)
    const date = day.isValid ? day.startOf('day').toISO() : undefined
    const id = Number.parseInt(activityId, 10)
    switch (kind) {
      case Name.ActivityProcessingComplete:
        return { id, guid }
      case Name.WorkoutSyncStatus:
        return { guid, date, isRecurring, calendarRecurrenceId: null, isSuccess: true, plannedActivityId: id || 0, providerType: 'Test' }
      case Name.PlannedActivityStatusChanged:
        return {
          guid,
          isRecurring,
          ...(isRecurring && { date }),
          plannedActivityStatus: status,
          aiStatus,
          workoutId: numberIn(workoutId),
          improvement: numberIn(improvement),
        }
      case Name.MemberPersonalRecordsUpdated:
        return { timestamp: this.now() }
    }
  }

  private message(name: string, params: object): HubMessage {
    const time = this.now()
    return { name, owner: 'TEST', version: 1, created: time, sent: time, environmentName: this.environment, params }
  }

  private now(): string {
    return new Date(this.clock.now()).toISOString()
  }
}

function numberIn(text: string): number | null {
  const number = Number.parseFloat(text)
  return Number.isNaN(number) ? null : number
}
