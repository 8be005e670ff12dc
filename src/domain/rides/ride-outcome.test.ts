import { expect, test } from 'vitest'
import { ProgressionId, WorkoutRecordMlClassificationType as Type } from '../../enums/progression'
import { ClassificationLabel, labelFor, outcomeForLabel, outcomeOf, RideOutcome } from './ride-outcome'

test.for<[type: Type, whole: RideOutcome | null, cutShort: RideOutcome | null]>([
  [Type.Pass, RideOutcome.Pass, RideOutcome.CutShortPass],
  [Type.SuperPass, RideOutcome.SuperPass, RideOutcome.CutShortPass],
  [Type.Struggle, RideOutcome.Struggle, RideOutcome.CutShortPass],
  [Type.Fail, RideOutcome.Fail, RideOutcome.CutShortFail],
  [Type.CutShort, null, null],
  [Type.OutsideWorkoutPass, null, null],
])('a ride of type %i', ([type, whole, cutShort]) => {
  expect([false, true].map((isCutShort) => outcomeOf({ type, isCutShort }))).toEqual([whole, cutShort])
})

test('the label follows zone and verdict, and leads back to the outcome', () => {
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
