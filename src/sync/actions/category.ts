/** What a sync job is about, such as the calendar. Messages and the state of the sync worker contain it. */
export enum SyncCategory {
  BleTapes = 'BLE Tapes',
  CustomPlanPhases = 'CustomPlanPhases',
  FitnessThresholds = 'Fitness Thresholds',
  Full = 'Full',
  Logs = 'Logs',
  Member = 'Member',
  MemberSetting = 'Member Setting',
  PlannedActivities = 'Planned Activities',
  PostRide = 'Post Ride',
  Prime = 'Prime',
  ProgressionLevel = 'Progression Level',
  PushAppZips = 'PushAppZips',
  ResyncRide = 'Resync Ride',
  SurveyResponses = 'Survey Responses',
  Translations = 'Translations',
  Workouts = 'Workouts',
}
