import type { DateTime } from 'luxon'
import { type ReactNode, useEffect, useState } from 'react'
import { ready } from '../../core/services'
import { ActivityType } from '../../enums/activity'
import { DayOfWeek } from '../../enums/calendar'
import { DayColor } from '../../enums/coaching'
import { OpenType, RecommendationReason } from '../../enums/planning'
import { CustomPlansStore } from '../../planning/coaching/custom-plans'
import { DayStatusService } from '../../planning/coaching/day-status'
import { aiFtpForTests } from '../../postride/ai-ftp/test-ai-ftp'
import { kitElement } from '../kit/kit-element'
import { NavigationStore } from '../kit/side-panel/navigation-store'
import { SidePanel } from '../kit/side-panel/side-panel'
import { SidePanelContext } from '../kit/side-panel/side-panel-context'
import { paletteColorForMode } from '../kit/tokens'
import { PlanAdaptationsStore } from '../planning/adaptations/store'
import { AiFtpFlowOverlay } from '../postride/ai-ftp/overlay'
import { type AiFtp, AiFtpWorkflowContext } from '../postride/ai-ftp/provider'
import { useService } from '../shell/use-view-model'
import { CalendarData, type CalendarItem } from './calendar-data'
import { CopyActivityStore } from './cards/copy-mode'
import { ItemActions } from './cards/item-actions'
import { sceneItems, scenePlan, tuesday, WithCards } from './cards/scene-items'
import { DetailsViewModelFactory } from './details/models/factory'
import { openWeek, WeekPanel } from './week-panel'

const { planned, ridden, outside, race, run, swim, strength, test } = sceneItems()
/** A ride without a workout, on a Tuesday in a plan. Tuesdays are hard, but not on yellow days, when the member is tired. */
const open = scenePlan({
  name: 'Coffee Ride',
  openType: OpenType.GroupRide,
  originalDayOfWeek: DayOfWeek.Tuesday,
  recommendationReason: RecommendationReason.YellowDayEndurance,
})
const rest = scenePlan({ name: 'Rest', type: ActivityType.Rest })
const week: CalendarItem[][] = [[ridden], [planned, strength], [run], [rest], [open, swim], [outside], [race]]
const colors = [null, null, DayColor.Red, DayColor.Yellow]

const copying = () =>
  new CopyActivityStore(
    { plannedActivities: { getAllFromCache: () => [race] } } as never,
    {} as never,
    {} as never,
    { current: null } as never,
  )

/** Provides the services that the panel with a week of the calendar needs. `items` has one list of activities for each day. */
const WithWeek = ({ items = week, children }: { items?: CalendarItem[][]; children?: ReactNode }) => {
  const [panels] = useState(() => new NavigationStore())
  return (
    <SidePanelContext value={panels}>
      <WithCards
        services={[
          ready(panels, NavigationStore),
          ready({ itemsOn: ({ weekday }: { weekday: number }) => items[weekday - 1] ?? [] } as unknown as CalendarData, CalendarData),
          ready(
            { adaptStatusCheck: async () => {}, needsAdaptation: () => false } as unknown as PlanAdaptationsStore,
            PlanAdaptationsStore,
          ),
          ready(
            {
              fetchPeriodStatuses: async () => {},
              getDayStatus: ({ weekday }: { weekday: number }) => ({ color: colors[weekday - 1] }),
            } as unknown as DayStatusService,
            DayStatusService,
          ),
          ready({ styleOn: async () => ({ isMasters: false, isPolarized: false }) } as unknown as CustomPlansStore, CustomPlansStore),
          ready(copying(), CopyActivityStore),
          ready({} as ItemActions, ItemActions),
          ready({ create: () => ({}) } as unknown as DetailsViewModelFactory, DetailsViewModelFactory),
        ]}
      >
        {children}
      </WithCards>
    </SidePanelContext>
  )
}

/** Shows the panel with a week of the calendar as large as it is in the smallest window. */
const Shown = ({ day = tuesday, height = 608, children }: { day?: DateTime; height?: number; children?: ReactNode }) => (
  <WithWeek>
    <Panel style={{ height }}>
      <WeekPanel day={day} />
    </Panel>
    {children}
  </WithWeek>
)

const CopyRace = () => {
  const store = useService(CopyActivityStore)
  useEffect(() => store.select(race, 'planned'), [store])
  return null
}

/** Shows the week as it looks when the member returns to it from the details of its only activity. */
const OpenWeek = () => {
  const panels = useService(NavigationStore)
  useEffect(() => openWeek(panels, { day: tuesday, opened: 'plan' }), [panels])
  return <SidePanel />
}

/**
 * A day with a planned test of the threshold power (FTP). A click on the button that estimates the FTP from past rides instead covers the
 * panel at once, without waiting for the web service.
 */
export const TestToday = ({ workflow = aiFtpForTests({ canUseAiFtp: () => new Promise(() => {}) }).workflow }) => {
  const [aiFtp] = useState(() => ({ orchestrator: workflow }) as AiFtp)
  return (
    <AiFtpWorkflowContext value={aiFtp}>
      <WithWeek items={[[], [test]]}>
        <OpenWeek />
        <AiFtpFlowOverlay />
      </WithWeek>
    </AiFtpWorkflowContext>
  )
}

export const BackFromRestDay = () => (
  <WithWeek items={[[], [rest]]}>
    <OpenWeek />
  </WithWeek>
)

export const Week = () => <Shown height={1000} />
export const SmallWindow = () => <Shown />
export const SundayInSmallWindow = () => <Shown day={tuesday.plus({ days: 5 })} />
export const Copying = () => (
  <Shown>
    <CopyRace />
  </Shown>
)
export const German = () => <Shown height={1000} />

const Panel = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  flexDirection: 'column',
  maxWidth: 480,
  background: paletteColorForMode('white', 'grey3', mode),
}))
