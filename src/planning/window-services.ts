import { AnalysisEndpoint } from '../api/endpoints/analysis'
import { DayStatusColorsEndpoint } from '../api/endpoints/day-status-colors'
import { ExternalProviderEndpoint } from '../api/endpoints/external-provider'
import { CustomPlansClient } from '../api/endpoints/planning/custom-plans'
import { WorkoutRecordsEndpoint } from '../api/endpoints/rides'
import { OnlineService } from '../api/online'
import { WorkoutRecordStatusService } from '../api/ride-status'
import { MessageBus } from '../core/bus/message-bus'
import { logger } from '../core/logging/tagged-logger'
import { alias, one, token } from '../core/services'
import { SurveyResponseService } from '../domain/rides/survey/survey-response'
import { WorkoutRecordService } from '../domain/rides/workout-record-service'
import { MemberService } from '../members/member-service'
import { MemberSettingService } from '../members/member-settings'
import { CalendarRecurrenceStore } from './calendar-recurrence'
import { PlanAdaptationService } from './coaching/adaptations'
import { AnalysisService } from './coaching/analysis'
import { PlanService } from './coaching/current-plans'
import { DayStatusService } from './coaching/day-status'
import { ProviderSyncState } from './coaching/providers'
import { AppDbContext } from './context'
import { PlannedActivityService } from './planned-activities'
import { CalendarWriter } from './scheduling/calendar-writer'

/** Services for the calendar, in windows that show data of the signed-in member. */
export const planning = [
  one(PlannedActivityService, [AppDbContext]),
  alias(token<PlannedActivityService>('PlannedActivityService'), PlannedActivityService),
  one(CalendarRecurrenceStore, [AppDbContext]),
]

/** Services that fetch training plans and advice from the web service. Only the main window has them, as it can change the calendar. */
export const coaching = [
  one(PlanService, [MemberService, OnlineService, CustomPlansClient, MemberSettingService, logger('PlanService')]),
  one(PlanAdaptationService, [
    AppDbContext,
    CustomPlansClient,
    CalendarWriter,
    OnlineService,
    WorkoutRecordStatusService,
    SurveyResponseService,
    logger('PlanAdaptationService'),
  ]),
  one(DayStatusService, [DayStatusColorsEndpoint, MemberService, MemberSettingService, OnlineService, logger('DayStatusService')]),
  one(ProviderSyncState, [ExternalProviderEndpoint, OnlineService, logger('ProviderSyncState')]),
  one(AnalysisService, [AnalysisEndpoint, AppDbContext, CalendarWriter]),
  one(WorkoutRecordStatusService, [WorkoutRecordService, WorkoutRecordsEndpoint, MessageBus, logger('WorkoutRecordService')]),
]
