import { WorkoutType } from '../../enums/activity'
import { ProgressionId } from '../../enums/progression'
import { ClientSupportLevel } from '../../enums/services'
import { coolDown, hardWarmUp, rounds, type Step, type WorkoutPlan, warmUp } from './workout'

// Workouts that belong to no training zone. The application refers to some of them by id: the FTP tests, the first rides and the
// replacement workout.

export const tests: WorkoutPlan[] = [
  {
    id: 385142,
    name: 'Ramp Test',
    type: WorkoutType.Test,
    clientSupportLevel: ClientSupportLevel.RampTest,
    description: 'Five easy minutes, then the target rises by 6 % of FTP every minute until you can no longer follow it.',
    goals: 'Find your FTP in about twenty minutes. Come rested, and stop only when your legs do.',
    steps: [
      [300, 46, null, 'Ride easily. The ramp begins after five minutes.'],
      [60, 52, 'Ramp', 'It starts gently. Stay seated and keep an even cadence.'],
      ...Array.from({ length: 26 }, (_, minute): Step => [60, 58 + 6 * minute]),
    ],
    // The numbers for this test's effort, such as its TSS, leave out the part above 130 % of FTP, which few riders reach.
    scoredUpTo: 1140,
    cooldownTexts: { 5: 'That was a strong effort. Spin easily.', 120: 'Let your breathing calm down before you get off the bike.' },
  },
  {
    id: 1271,
    name: '8-Minute Test',
    type: WorkoutType.Test,
    test: { interval: 'Test', ftpMultiplier: 0.9 },
    description: 'Two all-out efforts of 8 minutes with 10 minutes of easy riding between them. Your trainer sets no target for them.',
    goals: 'Find your FTP from the average power of both efforts.',
    steps: [
      ...hardWarmUp,
      ...rounds(
        2,
        [480, 110, 'Test #', 'As hard as you can hold for eight minutes. Start controlled.'],
        [600, 45, 'Recovery #', 'Recover fully: the second effort counts as much.'],
      ).slice(0, -1),
      ...coolDown(420),
    ],
  },
  {
    id: 1270,
    name: '20-Minute Test',
    type: WorkoutType.Test,
    test: { interval: 'Test', ftpMultiplier: 0.95 },
    description: 'A hard effort of 5 minutes, 10 minutes of rest, then 20 minutes all out. Your trainer sets no target for the last one.',
    goals: 'Find your FTP from the average power of 20 minutes.',
    steps: [
      ...hardWarmUp,
      [300, 60, 'Endurance'],
      [300, 108, 'Clearing Effort', 'Five hard minutes take the freshness out of your legs, so that the test is honest.'],
      [600, 45, 'Recovery'],
      [1200, 105, 'Test', 'Twenty minutes. Hold back in the first five, give everything in the last two.'],
      ...coolDown(480),
    ],
  },
]

export const firstRides: WorkoutPlan[] = [
  {
    id: 438549,
    name: 'First Ride: Follow the Target',
    description: 'Fifteen easy minutes to get to know structured riding.',
    goals: 'See how the target changes and how your trainer follows it.',
    steps: [
      [180, 45, null, 'Welcome! The blue shape is your workout. Just pedal.'],
      [120, 55, 'Easy', 'The target has risen a little. Your trainer adds the resistance.'],
      [120, 65, 'Steady', 'No need to shift gears. Keep an even cadence.'],
      [120, 55, 'Easy', 'And down again.'],
      [180, 62, 'Steady', 'Three minutes at a steady pace.'],
      ...coolDown(180),
    ],
  },
  {
    id: 438548,
    name: 'First Ride: Change of Pace',
    description: 'Twenty minutes with four short intervals, none of them hard.',
    goals: 'Ride your first intervals and find your cadence.',
    steps: [
      ...warmUp(360),
      ...rounds(4, [60, 80, 'Faster #', 'A minute a bit faster.'], [120, 55, 'Easy #', 'Two minutes to recover.']),
      ...coolDown(120),
    ],
  },
  {
    id: 1887,
    name: 'First Ride: Half an Hour',
    description: 'Half an hour with three blocks of increasing length at a moderate pace.',
    goals: 'Finish a whole workout and learn what comes after it.',
    steps: [
      ...warmUp(300),
      [180, 70, 'Moderate 1', 'Three minutes at a moderate pace.'],
      [120, 55, 'Easy 1'],
      [300, 70, 'Moderate 2', 'Now five minutes.'],
      [120, 55, 'Easy 2'],
      [480, 70, 'Moderate 3', 'And eight. You could still hold a conversation.'],
      ...coolDown(300),
    ],
  },
]

export const easyRides: WorkoutPlan[] = [
  {
    id: 115751,
    name: 'Even Pace 60 min',
    zone: [ProgressionId.Endurance, 3.8, 'Sustained Power'],
    description: 'An hour at 65 % of FTP. It takes the place of a test that is no longer needed.',
    goals: 'Train your base on a day that was kept free for a test.',
    steps: [...warmUp(300), [3000, 65, 'Endurance', 'Fifty minutes at an even pace.'], ...coolDown(300)],
  },
  {
    id: 2801,
    name: 'Warm-up 15 min',
    type: WorkoutType.Warmup,
    description: 'A quarter of an hour from easy riding to two short efforts.',
    goals: 'Get ready for a race or a hard ride outside.',
    steps: [...hardWarmUp, [180, 50, 'Easy', 'You are ready. Good luck!']],
  },
  {
    id: 2802,
    name: 'Openers 45 min',
    type: WorkoutType.Opener,
    description: 'An easy ride with three efforts of one minute and three sprints of 15 seconds, for the day before an event.',
    goals: 'Arrive at the start with fresh and lively legs.',
    steps: [
      ...warmUp(600),
      ...rounds(3, [60, 105, 'Opener #', 'Brisk, not exhausting.'], [180, 50, 'Easy #']),
      [300, 60, 'Endurance'],
      ...rounds(3, [15, 160, 'Sprint #', 'Fast legs.'], [225, 50, 'Easy #']),
      ...coolDown(360),
    ],
  },
  {
    id: 2803,
    name: 'Recovery 30 min',
    type: WorkoutType.ActiveRecovery,
    description: 'Half an hour of very easy riding at up to 50 % of FTP.',
    goals: 'Loosen your legs. If it feels like training, ride slower.',
    steps: [
      [300, 40, 'Recovery', 'Very easy. Light gears, relaxed hands.'],
      [1200, 50],
      [300, 40],
    ],
  },
  {
    id: 2804,
    name: 'Recovery 45 min',
    type: WorkoutType.ActiveRecovery,
    description: 'Forty-five minutes of very easy riding at up to 52 % of FTP.',
    goals: 'Recover actively between hard days.',
    steps: [
      [300, 42, 'Recovery', 'Very easy. Let your mind wander.'],
      [2100, 52],
      [300, 42],
    ],
  },
]

const outside = { type: WorkoutType.Outside, clientSupportLevel: ClientSupportLevel.Outside }

/** Rides to do outside. Each has the training zone and the level of the inside workout that it can replace. */
export const outsideRides: WorkoutPlan[] = [
  {
    ...outside,
    id: 2701,
    name: 'Outside Endurance 60 min',
    zone: [ProgressionId.Endurance, 3, 'Sustained Power'],
    description: 'An hour of easy riding on flat or gently rolling roads.',
    goals: 'Build the aerobic base. Keep the pressure on the pedals light, also uphill.',
    steps: [...warmUp(600), [2400, 64, 'Endurance'], ...coolDown(600)],
  },
  {
    ...outside,
    id: 2702,
    name: 'Outside Tempo 90 min',
    zone: [ProgressionId.Tempo, 7.5, 'Sustained Power'],
    description: 'Three efforts of 20 minutes at a brisk pace. Choose roads without many stops.',
    goals: 'Collect an hour of tempo. Turn round or coast between the efforts.',
    steps: [...warmUp(480), ...rounds(3, [1200, 84, 'Tempo #'], [300, 50, 'Easy #']), ...coolDown(420)],
  },
  {
    ...outside,
    id: 2703,
    name: 'Outside Endurance 120 min',
    zone: [ProgressionId.Endurance, 9, 'Sustained Power'],
    description: 'A two-hour ride at a steady pace, with hills as they come.',
    goals: 'Prepare for long days. Take two bottles and something to eat.',
    steps: [...warmUp(600), [6000, 70, 'Endurance'], ...coolDown(600)],
  },
]
