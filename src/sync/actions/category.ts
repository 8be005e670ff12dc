/** Subject of a sync action, as named in messages and in the sync worker's state. */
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
