/** A possible answer to the question how hard a ride was. After some answers the member can also choose a reason. */
interface SurveyOption {
  elementId: number
  kind: number
  text: string
  children: SurveyOption[]
}

const reasons = [
  [6, 'Time Constraint'],
  [7, 'Too Intense'],
  [8, 'Fatigued'],
  [9, 'Under-fueled'],
  [10, 'Poor Sleep'],
  [11, 'Stressed/Unmotivated'],
  [12, 'Sick'],
  [13, 'Injured'],
  [14, 'Device issue'],
  [15, 'Other'],
] as const

const effort = (kind: number, text: string, isTooMuch = false): SurveyOption => ({
  elementId: kind,
  kind,
  text,
  // Reasons can be chosen after two of the answers. The id of a reason also contains the answer, so that each id exists only once.
  children: isTooMuch ? reasons.map(([reason, name]) => ({ elementId: kind * 100 + reason, kind: reason, text: name, children: [] })) : [],
})

export const surveyOptions = [
  effort(1, 'Easy'),
  effort(2, 'Moderate'),
  effort(3, 'Hard'),
  effort(4, 'Very Hard', true),
  effort(5, 'Maximum Effort', true),
]
