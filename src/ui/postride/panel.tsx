import { observer } from 'mobx-react-lite'
import type { ProjectedLevel } from '../../domain/progression/zones'
import { translate } from '../../members/locale/catalog'
import type { PostWorkoutDetection } from '../../postride/ai-ftp/detection'
import type { CelebrationData } from '../../postride/ride-result'
import { Button } from '../kit/buttons'
import { kitElement } from '../kit/kit-element'
import { Heading } from '../kit/text'
import { levelChangeHeadings, messages } from './messages'

export interface PostWorkoutPanelInfo {
  /** In watts. */
  ftp: number
  /** Null when the web service couldn't be asked. */
  postWorkoutDetectionCheck: PostWorkoutDetection | null
  /** Without it the panel leaves out the level of the ride's own zone. */
  celebrationData: CelebrationData | null
  progressionLevels: readonly ProjectedLevel[]
  /** Leaves the panel. */
  onNext: () => void
  /** Of the administrators' preview. */
  isDebug?: boolean
}

/** What a ride has done to the rider's levels. Takes the height that it gets. */
export const PostWorkoutPanel = observer(({ progressionLevels, onNext }: PostWorkoutPanelInfo) => (
  <Column>
    <Heading level={3} tag="h1">
      {translate(levelChangeHeadings[levelChangeKind(progressionLevels)])}
    </Heading>
    <Button level="large" stretch="wide" onClick={onNext}>
      {translate(messages.next)}
    </Button>
  </Column>
))

/** One rise outweighs all falls. */
export function levelChangeKind(levels: readonly ProjectedLevel[]): keyof typeof levelChangeHeadings {
  if (levels.some(({ displayFinalLevel, previousDisplayLevel }) => displayFinalLevel > previousDisplayLevel)) return 'increase'
  return levels.some(({ displayFinalLevel, previousDisplayLevel }) => displayFinalLevel < previousDisplayLevel) ? 'decrease' : 'none'
}

const Column = kitElement('div')({ display: 'flex', flexDirection: 'column', alignItems: 'center', justifyContent: 'center', gap: 24 })
