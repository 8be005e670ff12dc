import { observer } from 'mobx-react-lite'
import type { PostWorkoutSurvey } from '../../postride/survey'

export interface SurveyViewProps {
  survey: PostWorkoutSurvey
}

/** The pages of a survey. Fills the element around it. */
export const SurveyView = observer(({ survey }: SurveyViewProps) => {
  return <div>{survey.options.map(({ text }) => text)}</div>
})
