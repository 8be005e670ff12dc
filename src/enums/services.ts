/** Services of other companies that receive workouts from the member's account or send rides to it. */
export enum ExternalService {
  Garmin = 0,
  Strava = 1,
  TrainingPeaks = 2,
  Dropbox = 3,
  Manual = 4,
  Zwift = 5,
  Wahoo = 6,
  Hammerhead = 7,
  FinalSurge = 8,
  Stages = 9,
  GarminHealth = 10,
  TriDot = 11,
  Apple = 13,
}

/** The way in which a member signed in to an outside service. */
export enum ProviderAuthentication {
  None = 0,
  Identity = 1,
  OAuth1 = 2,
  OAuth2 = 3,
}

const activityProviders = [
  ExternalService.Garmin,
  ExternalService.Wahoo,
  ExternalService.Hammerhead,
  ExternalService.Stages,
  ExternalService.Apple,
  ExternalService.Zwift,
]
const pushProviders = [ExternalService.Garmin, ExternalService.Wahoo, ExternalService.Hammerhead]
const displayedProviders = [...pushProviders, ExternalService.Zwift]

/** Finds an outside service by its name, such as "Garmin". "3" gives undefined, although the compiled enumeration has numbers as keys. */
export const externalServiceByName = (name: string): ExternalService | undefined => {
  const service = Object.hasOwn(ExternalService, name) ? ExternalService[name as keyof typeof ExternalService] : undefined
  return typeof service === 'number' ? service : undefined
}

/** Finds outside services by their names, and keeps those that take planned workouts or send activities. */
export const connectedActivityProviders = (names: readonly string[]): ExternalService[] =>
  names.flatMap((name) => externalServiceByName(name) ?? []).filter((service) => activityProviders.includes(service))

export const workoutPushProviders = (services: readonly ExternalService[]): ExternalService[] =>
  services.filter((service) => pushProviders.includes(service))

export const externalServiceDisplayName = (service: ExternalService): string =>
  displayedProviders.includes(service) ? ExternalService[service] : 'Unknown Provider'

/** How much of the web service's data an application understands. Each level adds a kind of record or a feature. */
export enum ClientSupportLevel {
  Default = 0,
  RampTest = 1,
  ExtendIntervalsAdded = 2,
  Outside = 5,
  Desktop = 100,
  ModernStubs = 101,
  HrTss = 102,
  PlannedRunningActivityMatching = 103,
  PlannedSwimmingActivityMatching = 104,
  AllActivityTypes = 105,
  FailCutShortSurveyChange = 106,
  CanUseAiFtpV2 = 107,
}

/** How much of the web service's data this application understands. Every request tells it to the web service. */
export const clientSupportLevel = ClientSupportLevel.CanUseAiFtpV2

/** Names of the messages that come over the web service's real-time connection. */
export enum WebMessageName {
  ActivityDeleted = 'ActivityDeleted',
  AdminProgressionHistoryBackfill = 'AdminProgressionHistoryBackfill',
  AiPredictionsDisabledToggled = 'AiPredictionsDisabledToggled',
  AnnotationDeleted = 'AnnotationDeleted',
  AnnotationMoveComplete = 'AnnotationMoveComplete',
  AnnotationUpdated = 'AnnotationUpdated',
  AnnotationAdded = 'AnnotationAdded',
  RecurrenceAdded = 'RecurrenceAdded',
  CheckWorkouts = 'CheckWorkouts',
  EventAdded = 'EventAdded',
  EventDeleted = 'EventDeleted',
  EventMoved = 'EventMoved',
  EventUpdated = 'EventUpdated',
  ExternalActivityCreated = 'ExternalActivityCreated',
  FetchWorkouts = 'FetchWorkouts',
  FitnessThresholdCreated = 'FitnessThresholdCreated',
  FitnessThresholdUpdated = 'FitnessThresholdUpdated',
  FitnessThresholdDeleted = 'FitnessThresholdDeleted',
  FlushForwardOwnerChanged = 'FlushForwardOwnerChanged',
  FlushForwardStatus = 'FlushForwardStatus',
  FlushForwardWalkComplete = 'FlushForwardWalkComplete',
  IntegrationStatusChanged = 'IntegrationStatusChanged',
  MemberPersonalRecordsUpdated = 'MemberPersonalRecordsUpdated',
  MemberUpdate = 'MemberUpdate',
  OnboardingFtpEstimate = 'OnboardingFtpEstimate',
  PlanDeleted = 'PlanDeleted',
  PlannedActivityDeleted = 'PlannedActivityDeleted',
  PlannedActivityFlushForwardComplete = 'PlannedActivityFlushForwardComplete',
  PlannedActivityManuallyCompleteFinished = 'PlannedActivityManuallyCompleteFinished',
  PlannedActivityMoved = 'PlannedActivityMoved',
  PlannedActivityPinnedChanged = 'PlannedActivityPinnedChanged',
  PlannedActivityRecommendationReasonChanged = 'PlannedActivityRecommendationReasonChanged',
  PlannedActivityUpdated = 'PlannedActivityUpdated',
  PlannedActivityAdded = 'PlannedActivityAdded',
  ProgressionLevelsUpdated = 'ProgressionLevelsUpdated',
  ReapplyPlan = 'ReapplyPlan',
  DayStatusUpdate = 'DayStatusUpdate',
  TrainingApproachDeleted = 'TrainingApproachDeleted',
  TrainingApproachChanged = 'TrainingApproachChanged',
  ActivityProcessingComplete = 'ActivityProcessingComplete',
  PlannedActivityStatusChanged = 'PlannedActivityStatusChanged',
  TestParams = 'TestParams',
  WorkoutSyncStatus = 'WorkoutSyncStatus',
}

export enum SyncServiceState {
  Stopped = 0,
  Running = 1,
  Productive = 2,
}

/** The state of a request to the web service, for the part of the application that waits for it. */
export enum RequestStatus {
  None = 0,
  Pending = 1,
  Success = 2,
  Error = 3,
}

export enum ClientMessageKind {
  ClientInfo = 0,
  HeartBeat = 1,
  UnusedTemp = 99,
}

export enum ViewMode {
  List = 'list',
  Grid = 'grid',
}

export enum ProviderName {
  Garmin = 'Garmin',
  Wahoo = 'Wahoo',
  Zwift = 'Zwift',
}

export enum FailureReason {
  Unspecified = 0,
  TooDifficult = 1,
  NotEnoughRest = 2,
  NotEnoughTime = 3,
  FeltSick = 4,
  Other = 5,
  DidntFail = 6,
}

export enum AbVariant {
  A = 'a',
  B = 'b',
}
