/** The languages of the application, with the codes that the database and the web service use. */
export enum Locale {
  /**
   * Codes are compared as whole strings, and some have a region while others don't: 'de' is a
   * locale here, but a bare 'en' isn't.
   */
  Chinese = 'zh-CN',
  ChineseTraditional = 'zh-TW',
  Dutch = 'nl',
  English = 'en-US',
  French = 'fr-FR',
  German = 'de',
  Italian = 'it-IT',
  Japanese = 'ja-JP',
  Korean = 'ko',
  PortugueseBr = 'pt-BR',
  PortuguesePt = 'pt-PT',
  Russian = 'ru',
  /**
   * The region part is three digits, so code that expects two letters after the hyphen would miss
   * this locale.
   */
  SpanishLatinAmerica = 'es-419',
  Spanish = 'es-ES',
}

/**
 * An enumeration of strings compiles without reverse keys, so `Object.values` gives just the
 * codes. The comparison is exact: 'fr-FR' passes, while 'fr', 'fr-fr', 'French' and null give
 * false.
 */
export const isLocale = (code: unknown): code is Locale => Object.values<unknown>(Locale).includes(code)

/** Languages in which workouts have instructions, in the order in which they are offered. */
export const SupportedLanguages: readonly Locale[] = [
  Locale.English,
  Locale.Spanish,
  Locale.SpanishLatinAmerica,
  Locale.German,
  Locale.Italian,
  Locale.Dutch,
  Locale.French,
  Locale.PortugueseBr,
  Locale.PortuguesePt,
  Locale.Russian,
  Locale.Japanese,
  Locale.Korean,
  Locale.Chinese,
  Locale.ChineseTraditional,
]

/**
 * The ids start at 1, so none of them is falsy.
 */
export enum GenderId {
  Female = 1,
  Male = 2,
  NonBinary = 3,
  Custom = 4,
  PreferNotToSay = 5,
}

/**
 * `Small` is 0 and therefore falsy. To find out whether a size is set, compare with null or
 * undefined.
 */
export enum WorkoutTextSize {
  Small = 0,
  Medium = 1,
  Large = 2,
}

/** Roles and feature flags of a member, which the web service sends in one list. */
export enum MemberRole {
  Admin = 'Admin',
  A11yFeatures = 'A11yFeatures',
  AiHiddenWorkouts = 'AiHiddenWorkouts',
  Employee = 'Employee',
  MCT = 'MCT',
  InAppOnboardingFlow = 'InAppOnboardingFlow',
  SimulatedDevices = 'SimulatedDevices',
  RadarStaging = 'RadarStaging',
  RpeModelRecommendation = 'RpeModelRecommendation',
  AutomatedTestAgent = 'AutomatedTestAgent',
  /**
   * This name is also the beginning of the next one, so roles must be compared whole. A search for
   * part of a name would confuse the two.
   */
  WorkoutLevelsV2 = 'WorkoutLevelsV2',
  WorkoutLevelsV2EarlyAccess = 'WorkoutLevelsV2EarlyAccess',
  AiFTPLogicBypass = 'AiFTPLogicBypass',
  InAppDevices = 'InAppDevices',
  InAppDevicesV2 = 'InAppDevicesV2',
  NativeSessionDevices = 'NativeSessionDevices',
  MotivationSurvey = 'MotivationSurvey',
  AppAllActivityTypes = 'AppAllActivityTypes',
  WorkoutScoring = 'WorkoutScoring',
  RPEComparison = 'RPEComparison',
  ModernUiOnly = 'ModernUiOnly',
  NewRideThumbnails = 'NewRideThumbnails',
  NewWorkoutsPage = 'NewWorkoutsPage',
  Wahoo = 'Wahoo',
  AiFtpIntercept = 'AiFtpIntercept',
  Leaderboard = 'Leaderboard',
  AiSimulation = 'AiSimulation',
  NewGroupWorkouts = 'NewGroupWorkouts',
  DynamicIsland = 'DynamicIsland',
  HealthDataOperational = 'HealthDataOperational',
  HealthLaunchPreview = 'HealthLaunchPreview',
  AppleWatchActivityImport = 'AppleWatchActivityImport',
  WebPostWorkoutFlow = 'WebPostWorkoutFlow',
  PushNotifications = 'PushNotifications',
  SkipInterval = 'SkipInterval',
  TrainerTimeOffsetsV2 = 'TrainerTimeOffsetsV2',
}
