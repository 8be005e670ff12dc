import { use } from 'react'
import type { WorkoutComparison } from '../../../api/endpoints/workouts'
import { DesktopLinkProvider } from '../../../api/links'
import { type Clock, systemClock } from '../../../core/clock'
import { ComparisonStatus, RelativeComparison } from '../../../enums/coaching'
import type { AiWorkoutCheckStore } from '../../../player/ai-workout-check'
import { hastyClock, testCheck, tooHard } from '../../../player/test-workout-check'
import { standIn } from '../../settings/devices/test-devices'
import { AiCheckFrame } from '../ai-check-frame'
import { sceneRide } from '../scene-ride'
import { WorkoutPlayerScreen } from '../screen'
import { RideScreen } from '../test-screen'
import { AiWorkoutCheckView } from './view'

const ride = sceneRide(0)
const answered = async (answer: Partial<WorkoutComparison> | null) => {
  const { check } = testCheck(async () => answer && { ...tooHard, ...answer }, { clock: hastyClock })
  await check.init()
  return check
}
const { check: asking } = testCheck(() => new Promise(() => {}))
void asking.init()

const { Ideal, Close, TooEasy } = RelativeComparison
const checks = {
  asking: Promise.resolve(asking),
  tooHard: answered({}),
  close: answered({ relativeComparison: Close, originalPrediction: null }),
  tooEasy: answered({ relativeComparison: TooEasy, originalPrediction: null }),
  muchBetter: answered({ relativeComparison: TooEasy, improvement: 1.4, originalPrediction: null }),
  good: answered({ relativeComparison: Ideal, idealWorkoutId: 2403 }),
  wrongFtp: answered({ status: ComparisonStatus.InvalidFtp }),
  trouble: answered(null),
}

const still: Clock = { ...systemClock, after: () => () => {} }
const links = standIn(DesktopLinkProvider, { aiUrl: () => 'https://example.com/' })

interface CheckedProps {
  name: keyof typeof checks
  clock?: Clock
  width?: number
  height?: number
}

const Checked = ({ name, clock = hastyClock, ...size }: CheckedProps) => {
  const check: AiWorkoutCheckStore = use(checks[name])
  return (
    <RideScreen player={use(ride).player} services={[links]} {...size}>
      <WorkoutPlayerScreen />
      <AiCheckFrame check={check}>
        <AiWorkoutCheckView check={check} clock={clock} />
      </AiCheckFrame>
    </RideScreen>
  )
}

export const Asking = () => <Checked name="asking" />
export const Found = () => <Checked name="tooHard" clock={still} />
export const TooHard = () => <Checked name="tooHard" />
export const CloseEnough = () => <Checked name="close" />
export const TooEasyOne = () => <Checked name="tooEasy" />
export const MuchBetter = () => <Checked name="muchBetter" />
export const GoodChoice = () => <Checked name="good" />
export const NeedsFtpTest = () => <Checked name="wrongFtp" />
export const Trouble = () => <Checked name="trouble" />
export const InLargeWindow = () => <Checked name="tooHard" width={1920} height={1080} />
export const German = () => <Checked name="tooHard" />
