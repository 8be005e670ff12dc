import { RideOutcome } from '../domain/rides/survey/ride-outcome'
import { translate } from '../members/locale/catalog'
import { headings } from './messages'

/** An activity's ride that still has no answer. */
export interface PendingSurvey {
  isOutside?: boolean
  hasAssociatedWorkout?: boolean
  isRace?: boolean
}

export interface SurveyPage {
  type?: RideOutcome | null
  /** The page asks for the reason of an answer that was already selected. */
  isChildSurvey: boolean
  pendingSurvey?: PendingSurvey | null
  /** Every answer on the page describes an effort, such as "Hard". */
  isRpeSurvey?: boolean
}

export interface SurveyHeadlines {
  headline: string
  subhead?: string
  /** Headline above the input for the rider's own words. */
  headlineOther?: string
}

/** Headlines above the answers of a survey page. */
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
