import { expect, test } from 'vitest'
import { ProgressionId, WorkoutRecordMlClassificationType as Type } from '../../../enums/progression'
import { ClassificationLabel, labelFor, outcomeForLabel, outcomeInDetails, outcomeOf, RideOutcome } from './ride-outcome'

const { Pass, SuperPass, Struggle, Fail, CutShortPass, CutShortFail, OutsideWorkoutPass } = RideOutcome

test.for<[type: Type, afterRide: (RideOutcome | null)[], inDetails: RideOutcome[]]>([
  [Type.Pass, [Pass, CutShortPass], [Pass, CutShortPass]],
  [Type.SuperPass, [SuperPass, CutShortPass], [SuperPass, CutShortPass]],
  [Type.Struggle, [Struggle, CutShortPass], [Struggle, CutShortPass]],
  [Type.Fail, [Fail, CutShortFail], [Fail, CutShortFail]],
  [Type.CutShort, [null, null], [CutShortPass, CutShortPass]],
  [Type.OutsideWorkoutPass, [null, null], [OutsideWorkoutPass, CutShortPass]],
  [Type.NotStarted, [null, null], [Pass, CutShortPass]],
])('outcome of a ride of type %i, whole and cut short', ([type, afterRide, inDetails]) => {
  expect([false, true].map((isCutShort) => outcomeOf({ type, isCutShort }))).toEqual(afterRide)
  expect([false, true].map((isCutShort) => outcomeInDetails({ type, isCutShort }))).toEqual(inDetails)
})

test('the label follows from zone and verdict, and leads back to the outcome', () => {
  const labels = [
    labelFor(ProgressionId.Endurance, Type.Pass, false),
    labelFor(ProgressionId.Tempo, Type.Fail, false),
    labelFor(ProgressionId.Sprint, Type.SuperPass, true),
    labelFor(null, Type.Struggle, false),
    labelFor(ProgressionId.Endurance, Type.NotStarted, false),
    labelFor(ProgressionId.Endurance, null, true),
  ]
  expect(labels).toEqual([
    ClassificationLabel.EndurancePass,
    ClassificationLabel.SweetSpotTooIntense,
    ClassificationLabel.ThresholdCutShort,
    ClassificationLabel.ThresholdStruggle,
    ClassificationLabel.EnduranceOutsidePass,
    ClassificationLabel.ThresholdOutsidePass,
  ])
  expect(labelFor(ProgressionId.Missing, Type.Pass, false)).toBeNull()
  expect([...labels, ClassificationLabel.EndurancePassPLV3].map((label) => outcomeForLabel(label!))).toEqual([
    RideOutcome.Pass,
    RideOutcome.Fail,
    RideOutcome.CutShortFail,
    RideOutcome.Struggle,
    RideOutcome.OutsideWorkoutPass,
    RideOutcome.OutsideWorkoutPass,
    null,
  ])
})
