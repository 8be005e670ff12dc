import { MessageBus } from '../core/bus/message-bus'
import { config } from '../core/config'
import { alias, getContainer, token } from '../core/services'
import { DeviceConnector } from '../devices/model/device-connector'
import { DeviceDiscoveryModel } from '../devices/model/device-discovery-model'
import { PowerMatchCoordinator } from '../devices/model/power-match/coordinator'
import { RideSensorData } from '../devices/model/ride-sensor-data'
import { TrainerModeConfigurationSession } from '../devices/model/trainer-modes/trainer-mode-configuration-session'
import { devices, startDevices } from '../devices/window-services'
import { stores } from '../domain/window-services'
import { GroupPlayerBridge } from '../groupride/player-bridge'
import { groupRide } from '../groupride/window-services'
import { publishCrashReportMember } from '../members/crash-report-member'
import { LanguageService, TranslationService } from '../members/locale/language-services'
import { MemberService } from '../members/member-service'
import { CalendarRecurrenceStore } from '../planning/calendar-recurrence'
import { PlanService } from '../planning/coaching/current-plans'
import { DayStatusService } from '../planning/coaching/day-status'
import { AppDbContext } from '../planning/context'
import { CalendarSchedulingService } from '../planning/scheduling/calendar-scheduling-service'
import { coaching } from '../planning/window-services'
import { PlayerClockFactory } from '../player/clock'
import { CrashedRides } from '../player/crashed-rides'
import { lockPageWhileRiding } from '../player/page-lock'
import { RiddenCalendar } from '../player/ridden-calendar'
import { PlayerBuilder } from '../player/session/player-builder'
import { RidePreparation } from '../player/session/ride-preparation'
import { player } from '../player/window-services'
import { postride } from '../postride/window-services'
import { PageRequests } from '../ui/calendar/page-requests'
import { ModalStore } from '../ui/kit/modal/modal-store'
import { NavigationStore } from '../ui/kit/side-panel/navigation-store'
import { renderWindow } from '../ui/shell/render-window'
import { ResumePrompt } from '../ui/shell/resume-prompt'
import { ModalService } from '../ui/shell/service-modal/modal-service'
import { shell } from '../ui/shell/services'
import { speech } from '../ui/shell/speech'
import { startMainWindow } from '../ui/shell/start'
import { mainWindow } from './main-services'
import { MainWindow } from './main-window'
import { riddenCalendar, scheduling } from './scheduling'
import { connect, member, memberIsKnown } from './services'

/** Services that demos and benchmarks of a development build can get by their name: `services.get(Symbol.for('MemberService'))`. */
const named = {
  AppDbContext,
  CalendarRecurrenceStore,
  CalendarSchedulingService,
  DeviceConnector,
  DeviceDiscoveryModel,
  GroupPlayerBridge,
  MemberService,
  ModalService,
  ModalStore,
  NavigationStore,
  PageRequests,
  PlayerBuilder,
  PlayerClockFactory,
  PowerMatchCoordinator,
  RidePreparation,
  RideSensorData,
  TrainerModeConfigurationSession,
}
const forPrograms = config.isRelease ? [] : Object.entries(named).map(([name, service]) => alias<object, object>(token(name), service))

export const services = [
  member,
  shell,
  stores,
  devices,
  player,
  postride,
  groupRide,
  riddenCalendar,
  scheduling,
  coaching,
  speech,
  mainWindow,
  forPrograms,
]

export async function start() {
  await connect()
  await memberIsKnown()
  // These services must be created first. They switch screens, database rows and log lines to the member's language.
  for (const service of [TranslationService, LanguageService]) getContainer().get<object>(service)
  publishCrashReportMember(getContainer().get(MemberService), getContainer().get(MessageBus))
  // Demos and benchmarks get the services through this global variable, and control the application with them.
  if (!config.isRelease) Object.assign(globalThis, { services: getContainer() })
  startMainWindow(getContainer())
  startDevices(getContainer())
  lockPageWhileRiding(getContainer().get(MessageBus))
  getContainer().get(RiddenCalendar).completeSeriesAfterSync(getContainer().get(MessageBus))
  void getContainer().get(CrashedRides).repairThenSync()
  getContainer().get(ResumePrompt).init()
  // When these services are created, they fetch the member's training plans, and whether the member should rest today.
  for (const service of [PlanService, DayStatusService]) getContainer().get<object>(service)
}

export function show() {
  renderWindow(<MainWindow />)
}
