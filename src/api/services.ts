import { MessageBus } from '../core/bus/message-bus'
import { FileSystem } from '../core/files/file-system'
import { logger } from '../core/logging/tagged-logger'
import { one } from '../core/services'
import { SystemInfoProvider } from '../core/system-info'
import { ActivityStatusService } from './activity-status'
import { CredentialService, ICredentialService, ICredentialStorage } from './credentials'
import { ActivitiesEndpoint } from './endpoints/activities'
import { AiFtpDetectionEndpoint } from './endpoints/ai-ftp-detection'
import { AnalysisEndpoint } from './endpoints/analysis'
import { ClassificationsEndpoint } from './endpoints/classifications'
import { DayStatusColorsEndpoint } from './endpoints/day-status-colors'
import { ExternalProviderEndpoint } from './endpoints/external-provider'
import { WorkoutFavoritesEndpoint } from './endpoints/favorites'
import { GroupWorkoutsClient } from './endpoints/group-workouts'
import { GroupWorkoutInvitationsClient } from './endpoints/invitations'
import { MassUpdatesEndpoint } from './endpoints/mass-updates'
import { MemberApi } from './endpoints/members'
import { PersonalRecordEndpoint } from './endpoints/personal-record'
import { AnnotationsEndpoint } from './endpoints/planning/annotations'
import { CalendarRecurrencesEndpoint, CalendarSchedulingEndpoint } from './endpoints/planning/calendar'
import { CustomPlansClient, PlansEndpoint } from './endpoints/planning/custom-plans'
import { PlanBuilderEndpoint } from './endpoints/planning/plan-builder'
import { PlannedActivitiesEndpoint, PlannedActivityGroupsEndpoint } from './endpoints/planning/planned-activities'
import { AlternateWorkoutsEndpoint, WorkoutRecommenderEndpoint } from './endpoints/planning/workout-recommender'
import { WorkoutRevealService } from './endpoints/post-workout'
import { PrimeEndpoint } from './endpoints/prime'
import { RealtimeLoggingEndpoint } from './endpoints/realtime-logging'
import { WorkoutRecordsEndpoint } from './endpoints/rides'
import { MemberSettingsEndpoint, SettingsEndpoint } from './endpoints/settings'
import { SignalREndpoint } from './endpoints/signalr'
import { SurveyResponsesEndpoint } from './endpoints/surveys'
import { TeamsEndpoint } from './endpoints/teams'
import { TimeZonesEndpoint } from './endpoints/time-zones'
import { WorkoutsEndpoint } from './endpoints/workouts'
import { ApiBaseUrlProvider } from './hosts'
import { HttpClient } from './http/client'
import { HttpExchange } from './http/exchange'
import { ProgressionLevelLookup, WorkoutScoringLevelLookup } from './level-lookups'
import { DesktopLinkProvider } from './links'
import { OnlineService } from './online'
import { WebOnlineService } from './web-online'
import { PingService } from './web-ping'
import { HealthLaunchedSurfacesStore, WebSession } from './web-session'

const endpoints = [
  ActivitiesEndpoint,
  AlternateWorkoutsEndpoint,
  AnnotationsEndpoint,
  CalendarRecurrencesEndpoint,
  CalendarSchedulingEndpoint,
  ClassificationsEndpoint,
  DayStatusColorsEndpoint,
  ExternalProviderEndpoint,
  GroupWorkoutInvitationsClient,
  GroupWorkoutsClient,
  MassUpdatesEndpoint,
  MemberApi,
  MemberSettingsEndpoint,
  PersonalRecordEndpoint,
  PlanBuilderEndpoint,
  PlannedActivitiesEndpoint,
  PlannedActivityGroupsEndpoint,
  PlansEndpoint,
  PrimeEndpoint,
  ProgressionLevelLookup,
  RealtimeLoggingEndpoint,
  SettingsEndpoint,
  SignalREndpoint,
  SurveyResponsesEndpoint,
  TeamsEndpoint,
  TimeZonesEndpoint,
  WorkoutFavoritesEndpoint,
  WorkoutRecommenderEndpoint,
  WorkoutRecordsEndpoint,
  WorkoutRevealService,
  WorkoutScoringLevelLookup,
  WorkoutsEndpoint,
]

/**
 * The classes that talk to the web service, for the service container of every window, with or without a screen. `ICredentialStorage` comes
 * from the members' services. At its start, a window must wait for `load` of the links and `init` of the credentials, and call `init` of
 * `OnlineService` and `initialize` of `ActivityStatusService`.
 */
export const api = [
  one(ApiBaseUrlProvider, []),
  one(HttpExchange, []),
  one(HttpClient, [HttpExchange, ApiBaseUrlProvider, SystemInfoProvider]),
  one(CredentialService, [HttpClient, ICredentialStorage, logger('CredentialService')], ICredentialService),
  one(DesktopLinkProvider, [FileSystem, SystemInfoProvider]),
  one(OnlineService, [HttpClient, ApiBaseUrlProvider, MessageBus]),
  one(PingService, [DesktopLinkProvider]),
  one(WebOnlineService, [PingService, MessageBus, OnlineService]),
  one(ActivityStatusService, [MessageBus, logger('ActivityStatusService')]),
  one(WebSession, []),
  one(HealthLaunchedSurfacesStore, [WebSession, ICredentialService, MessageBus, logger('HealthLaunchedSurfacesStore')]),
  one(AiFtpDetectionEndpoint, [HttpClient, logger('AiFtpDetectionEndpoint')]),
  one(AnalysisEndpoint, [HttpClient, logger('AnalysisService')]),
  one(CustomPlansClient, [HttpClient, logger('CustomPlansClient')]),
  ...endpoints.map((endpoint) => one<[HttpClient], object, object>(endpoint, [HttpClient])),
]
