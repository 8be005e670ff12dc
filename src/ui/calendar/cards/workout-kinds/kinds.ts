import { ProgressionId, WorkoutTypeCategory as Type } from '../../../../enums/progression'

type KindsOfZone = Partial<Record<Type, string>> & { others: string }

const anaerobic = {
  [Type.Attacks]: 'attacksAnaerobic',
  [Type.OnOffs]: 'onOffsAnaerobic',
  [Type.Steps]: 'stepsAnaerobic',
  [Type.MaxEfforts]: 'maxEffortAnaerobic',
  [Type.MixedIntervals]: 'mixedAnaerobic',
  others: 'intervalsAnaerobic',
}

const kinds: Partial<Record<ProgressionId, KindsOfZone>> = {
  [ProgressionId.Endurance]: { [Type.WithBursts]: 'burstsEndurance', others: 'sustainedEndurance' },
  [ProgressionId.Tempo]: { [Type.Intervals]: 'intervalsTempo', others: 'sustainedTempo' },
  [ProgressionId.SweetSpot]: {
    [Type.Intervals]: 'intervalsSweetspot',
    [Type.HardStarts]: 'hardStartsSweetSpot',
    [Type.MixedIntervals]: 'mixedSweetSpot',
    [Type.OverUnders]: 'overUndersSweetSpot',
    [Type.WithBursts]: 'burstsSweetSpot',
    others: 'sustainedSweetspot',
  },
  [ProgressionId.Threshold]: {
    [Type.Intervals]: 'intervalsThreshold',
    [Type.HardStarts]: 'hardStartsThreshold',
    [Type.MixedIntervals]: 'mixedThreshold',
    [Type.OverUnders]: 'overUndersThreshold',
    [Type.WithBursts]: 'burstsThreshold',
    [Type.LongSuprathreshold]: 'supraThreshold',
    [Type.Ramps]: 'rampsThreshold',
    others: 'sustainedThreshold',
  },
  [ProgressionId.VO2Max]: {
    [Type.MixedIntervals]: 'mixedV02',
    [Type.OverUnders]: 'overUndersV02',
    [Type.LongSuprathreshold]: 'supraV02',
    [Type.Ramps]: 'rampsV02',
    [Type.Attacks]: 'attacksV02',
    [Type.FloatSets]: 'floatSetsV02',
    [Type.OnOffs]: 'onOffsV02',
    [Type.Traditional]: 'traditionalV02',
    others: 'intervalsV02',
  },
  [ProgressionId.Anaerobic]: anaerobic,
  [ProgressionId.Sprint]: anaerobic,
}

/** Returns the name of a workout's kind, from its training zone and its type within that zone. Undefined for a workout without a zone. */
export function workoutTypeZoneKey(type: Type | number | null, zone: ProgressionId | null): string | undefined {
  const ofZone = zone === null ? undefined : kinds[zone]
  return ofZone && (ofZone[type as Type] ?? ofZone.others)
}
