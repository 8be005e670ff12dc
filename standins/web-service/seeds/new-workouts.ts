import { coolDown, type Step, warmUp, workout } from '../../../src/db/seed/workout'
import { ProgressionId } from '../../../src/enums/progression'

/** Easy workouts for beginners, which applications don't contain yet. They give members a choice who want another workout for today. */
const rides: [id: number, name: string, minutes: number, level: number, percents: [number, number]][] = [
  [2111, 'Slow Canal', 30, 1, [55, 57]],
  [2112, 'Towpath', 45, 1.4, [56, 59]],
  [2113, 'Low Bridge', 55, 1.2, [55, 58]],
  [2114, 'Reed Bed', 60, 1.3, [55, 59]],
  [2115, 'Long Meadow', 60, 1.8, [57, 61]],
  [2116, 'Peat and Water', 60, 2.4, [58, 64]],
  [2117, 'Two Locks', 65, 2, [57, 62]],
  [2118, 'East Wind', 65, 2.8, [60, 65]],
  [2119, 'Round the Mere', 90, 2.6, [58, 62]],
  [2120, 'Windmill to Windmill', 150, 3, [57, 61]],
]

const part = 300

export const newWorkouts = rides.map(([id, name, minutes, level, percents]) =>
  workout({
    id,
    name,
    zone: [ProgressionId.Endurance, level, 'Sustained Power'],
    description: `${minutes} minutes that change between ${percents[0]} and ${percents[1]} % of FTP every five minutes.`,
    goals: 'Spend time on the bike without tiring yourself.',
    steps: [
      ...warmUp(part),
      ...Array.from({ length: (minutes * 60) / part - 2 }, (_, index): Step => [part, percents[index % 2]!, `Part ${index + 1}`]),
      ...coolDown(part),
    ],
  }),
)
