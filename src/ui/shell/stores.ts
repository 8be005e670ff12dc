/*
 * Gives components the main window's services as ordinary properties. `storesOf` turns the table
 * of tokens into an object of getters, and `injectStores` hands that object to a `select`
 * function, whose result becomes properties of the wrapped component. As `select` runs while an
 * observer renders, MobX notes which observables it reads.
 */
import { observer } from 'mobx-react-lite'
import { createElement, type FunctionComponent, use } from 'react'
import { ProgressionLevelLookup, WorkoutScoringLevelLookup } from '../../api/level-lookups'
import { DesktopLinkProvider } from '../../api/links'
import { OnlineService } from '../../api/online'
import { MessageBus } from '../../core/bus/message-bus'
import type { Services, Token } from '../../core/services'
import { TranslationService } from '../../members/locale/language-services'
import { MemberService } from '../../members/member-service'
import { MemberSettingService } from '../../members/member-settings'
import { AppDbContext } from '../../planning/context'
import { PlannedActivityService } from '../../planning/planned-activities'
import { CalendarSchedulingService } from '../../planning/scheduling/calendar-scheduling-service'
import { RecurrenceSchedulingService } from '../../planning/scheduling/recurrence-scheduling-service'
import { SyncServiceProxy } from '../../sync/service/sync-service-proxy'
import { modalStore } from '../kit/modal/modal-store'
import type { RouteLocation } from '../kit/window-frame/route-history'
import { RouteHistoryContext } from '../kit/window-frame/routes'
import { bannerNotificationService } from './banner'
import { ModalService } from './service-modal/modal-service'
import { useServices } from './use-view-model'

/**
 * The keys are the property names that `select` functions use. An entry here adds both the getter
 * and its type in `Stores`.
 */
const tokens = {
  url: DesktopLinkProvider,
  messageBus: MessageBus,
  memberService: MemberService,
  memberSettingService: MemberSettingService,
  translationService: TranslationService,
  plannedActivityService: PlannedActivityService,
  onlineService: OnlineService,
  modalService: ModalService,
  calendarSchedulingService: CalendarSchedulingService,
  recurrenceSchedulingService: RecurrenceSchedulingService,
  syncService: SyncServiceProxy,
  dbContext: AppDbContext,
  workoutLevelService: ProgressionLevelLookup,
  workoutScoringLevelsService: WorkoutScoringLevelLookup,
}
/**
 * These objects exist without the container, so they are copied in directly.
 */
const ready = { mosswhorlModalService: modalStore, bannerNotificationService }

/**
 * Gets the type of the service out of the type of its token.
 */
type Served<T> = T extends Token<infer Service> ? Service : never

/** The main window's services by name. */
export type Stores = { readonly [Name in keyof typeof tokens]: Served<(typeof tokens)[Name]> } & typeof ready

/** Returns an object with a property for each service, which is created on first use. New screens call `useService` instead. */
export function storesOf(services: Services): Stores {
  // A getter delays `services.get` until the property is read. They are enumerable, unlike the
  // default of `defineProperties`, so spreading the object would read them all and create each
  // service.
  const getters = Object.entries<Token<unknown>>(tokens).map(([name, token]) => [
    name,
    { get: () => services.get(token), enumerable: true },
  ])
  // Defines the getters on a copy, as `ready` is shared between calls.
  return Object.defineProperties({ ...ready }, Object.fromEntries(getters)) as Stores
}

/**
 * Higher-order component that passes the result of `select` to a component as properties, and with `hasRoute` also the window's location.
 * The component is rendered again when an observable changes that `select` reads.
 */
export const injectStores =
  <Picked extends object>(select: (stores: Stores, own: any) => Picked, hasRoute = false) =>
  <Props extends Picked & Partial<RouteLocation>>(Screen: FunctionComponent<Props>) => {
    // Created once per wrapped component. Inside the render it would be a new component type each
    // time, and React would mount the screen anew and lose its state.
    const Observing = observer(Screen)
    return observer((own: Omit<Props, keyof Picked | keyof RouteLocation>) => {
      const services = useServices()
      const history = use(RouteHistoryContext)
      // Later parts win: a selected property replaces one of the same name from the location,
      // which in turn replaces one from the parent. Without `hasRoute`, spreading false adds
      // nothing.
      const props = { ...own, ...(hasRoute && history.location), ...select(storesOf(services), own) }
      // The cast is needed because TypeScript can't work out that the three parts together make up
      // `Props`.
      return createElement(Observing, props as unknown as Props)
    })
  }
