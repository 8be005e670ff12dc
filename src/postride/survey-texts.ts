import { RideOutcome } from '../domain/rides/survey/ride-outcome'
import { translate } from '../members/locale/catalog'
import { headings } from './messages'

/** A ride whose survey the member still has to answer. */
export interface PendingSurvey {
  isOutside?: boolean
  hasAssociatedWorkout?: boolean
  isRace?: boolean
}

export interface SurveyPage {
  type?: RideOutcome | null
  /** The page asks for the reason why the ride felt as the member has said. */
  isChildSurvey: boolean
  pendingSurvey?: PendingSurvey | null
  /** All answers on the page rate the effort, such as "Hard". */
  isRpeSurvey?: boolean
}

export interface SurveyHeadlines {
  headline: string
  subhead?: string
  /** Headline above the text field in which riders describe the ride in their own words. */
  headlineOther?: string
}

/** Headlines of a page of the survey after a ride, shown above its answers. */
export function surveyHeadlines(page: SurveyPage): SurveyHeadlines {
  const { headline, subhead, headlineOther } = headlinesOf(page)
  return {
    headline: translate(headline),
    ...(subhead && { subhead: translate(subhead) }),
    ...(headlineOther && { headlineOther: translate(headlineOther) }),
  }
}

function headlinesOf({ type, isChildSurvey, pendingSurvey, isRpeSurvey }: SurveyPage): SurveyHeadlines {
  const { isOutside, hasAssociatedWorkout, isRace } = pendingSurvey ?? {}
  const reasons = isOutside && hasAssociatedWorkout === false ? outdoorReasons : workoutReasons
  const hasFailed = type === RideOutcome.Fail || type === RideOutcome.OutsideWorkoutFail
  if (!isChildSurvey) {
    if (isOutside && hasAssociatedWorkout && !isRace) return { headline: headings.structuredPart }
    return hasFailed && !isRpeSurvey ? reasons : { headline: headings.effort }
  }
  if (hasFailed) return isRpeSurvey === false ? reasons : { headline: headings.wholeRide, subhead: headings.workCompleted }
  return type === RideOutcome.CutShortFail || type === RideOutcome.CutShortPass ? cutShort : outdoorReasons
}

const workoutReasons: SurveyHeadlines = {
  headline: headings.pushedThrough,
  subhead: headings.missedTargets,
  headlineOther: headings.missedTargets,
}

const outdoorReasons: SurveyHeadlines = {
  headline: headings.pushedThrough,
  subhead: headings.challengingOutside,
  headlineOther: headings.challengingOutsideOther,
}

const cutShort: SurveyHeadlines = { headline: headings.endedEarly, subhead: headings.whyEarly, headlineOther: headings.whyEarlyOther }
