/*
 * Holds the English texts of the planning code: how often an activity repeats, kinds of events,
 * intensities of days and advice for rides without a workout. Other modules pick a text by key and
 * hand it to `translate`. Names in braces are places for values, and a plural form chooses the
 * wording by a number, which # stands for. The sets for repeats share the keys `until`, `times`
 * and `endless`, so the set and the ending can be chosen separately.
 */
import { DayIntensity } from '../enums/planning'
import { defineMessages } from '../members/locale/catalog'

export const recurrenceMessages = defineMessages({
  never: 'No Repeat',
  custom: 'Custom',
  noDay: 'None',
})

// Texts that say how often a planned activity is repeated: `until` a date, a number of `times`, or `endless`.

export const repeats = defineMessages({
  until: 'Repeats until {endDateString}',
  times: '{occurrences, plural, one {Repeats # time} other {Repeats # times}}',
  endless: 'Repeats',
})

/**
 * Each plural form of `times` holds the whole sentence, so a translation can change the order of
 * words. 1 gives 'Repeats daily 1 time' and 3 gives 'Repeats daily 3 times'.
 */
export const repeatsDaily = defineMessages({
  until: 'Repeats daily until {endDateString}',
  times: '{occurrences, plural, one {Repeats daily # time} other {Repeats daily # times}}',
  endless: 'Repeats daily',
})

/**
 * In `times` two numbers vary, and # belongs to the plural around it, so each number has its own:
 * recurEvery 3 and occurrences 5 give 'Repeats every 3 days 5 times'.
 */
export const repeatsEveryFewDays = defineMessages({
  until: '{recurEvery, plural, one {Repeats every # day until {endDateString}} other {Repeats every # days until {endDateString}}}',
  times: 'Repeats every {recurEvery, plural, one {# day} other {# days}} {occurrences, plural, one {# time} other {# times}}',
  endless: '{recurEvery, plural, one {Repeats every # day} other {Repeats every # days}}',
})

/**
 * `days` is put in as finished text, so the names of the weekdays must be joined before.
 */
export const repeatsWeekly = defineMessages({
  until: 'Repeats weekly on {days} until {endDateString}',
  times: '{occurrences, plural, one {Repeats weekly on {days} # time} other {Repeats weekly on {days} # times}}',
  endless: 'Repeats weekly on {days}',
})

export const repeatsEveryFewWeeks = defineMessages({
  until:
    '{recurEvery, plural, one {Repeats every # week on {days} until {endDateString}} other {Repeats every # weeks on {days} until {endDateString}}}',
  times: 'Repeats every {recurEvery, plural, one {# week} other {# weeks}} on {days} {occurrences, plural, one {# time} other {# times}}',
  endless: '{recurEvery, plural, one {Repeats every # week on {days}} other {Repeats every # weeks on {days}}}',
})

export const repeatsMonthly = defineMessages({
  until: 'Repeats monthly until {endDateString}',
  times: '{occurrences, plural, one {Repeats monthly # time} other {Repeats monthly # times}}',
  endless: 'Repeats monthly',
})

export const repeatsEveryFewMonths = defineMessages({
  until: '{recurEvery, plural, one {Repeats every # month until {endDateString}} other {Repeats every # months until {endDateString}}}',
  times: 'Repeats every {recurEvery, plural, one {# month} other {# months}} {occurrences, plural, one {# time} other {# times}}',
  endless: '{recurEvery, plural, one {Repeats every # month} other {Repeats every # months}}',
})

/**
 * The tables of event categories and event kinds both take their names from here, so removing a
 * key breaks them.
 */
export const disciplineMessages = defineMessages({
  roadRacing: 'Road Racing',
  offRoad: 'Off-Road',
  triathlon: 'Triathlon',
  other: 'Other',
  climbingRoadRace: 'Climbing Road Race',
  criterium: 'Criterium',
  granFondo: 'Gran Fondo',
  rollingRoadRace: 'Rolling Road Race',
  timeTrial: 'Time Trial',
  enduro: 'Enduro',
  crossCountryMarathon: 'Cross Country Marathon',
  crossCountryOlympic: 'Cross Country Olympic',
  cyclocross: 'Cyclocross',
  gravel: 'Gravel',
  gravity: 'Gravity',
  shortTrack: 'Short Track',
  fullDistanceTriathlon: 'Full Distance Triathlon',
  halfDistanceTriathlon: 'Half Distance Triathlon',
  offRoadTriathlon: 'Off-Road Triathlon',
  olympicTriathlon: 'Olympic Triathlon',
  sprintTriathlon: 'Sprint Triathlon',
  stageRace: 'Stage Race',
})

/**
 * Keyed by the enum, so that dayIntensityLabel can look a text up directly. `None` has no entry,
 * and that function returns an empty label before it would look.
 */
export const dayIntensities = defineMessages({
  [DayIntensity.Easy]: 'Easy',
  [DayIntensity.Moderate]: 'Moderate',
  [DayIntensity.Difficult]: 'Difficult',
  [DayIntensity.EasyRide]: 'Easy Ride',
  [DayIntensity.Endurance]: 'Endurance',
  [DayIntensity.HardIntervals]: 'Hard Intervals',
  [DayIntensity.HardRide]: 'Hard Ride',
})

// Advice for rides without a workout. It depends on how hard the plan wants the day to be.

export const groupRideAdvice = defineMessages({
  hard: 'Go hard during today’s group ride. Take pulls, keep up on the climbs, and throw in some attacks.',
  endurance: 'Keep it mellow during today’s group ride. Avoid long pulls and don’t chase down attacks.',
  easy: 'Today’s an easy day in your training plan. Keep the power as low as possible and don’t be afraid to let the group go.',
})

/**
 * Needs the same keys as groupRideAdvice, since openRideDescription picks the set by type of ride
 * and then uses one key for either. Hard intervals and hard rides share `hard`.
 */
export const soloRideAdvice = defineMessages({
  hard: 'Go hard during today’s ride. Keep your pace high, push up the climbs, get a sweat going.',
  endurance: 'Today’s ride is all about endurance. Find a comfortable pace and keep turning the pedals over.',
  easy: 'Today’s an easy day in your training plan. Stick to an easy route and keep the power as low as possible.',
})
