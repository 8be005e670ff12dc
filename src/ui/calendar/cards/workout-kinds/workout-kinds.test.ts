/*
 * Checks that the mapping from type and zone to a kind, the drawings and the descriptions agree,
 * using kind keys as the link between them.
 */
import { expect, test } from 'vitest'
import { WorkoutTypeCategory as Type, ProgressionId as Zone } from '../../../../enums/progression'
import { workoutTypeDescription } from './descriptions'
import { drawings, workoutKindSvg } from './drawings'
import { workoutTypeZoneKey } from './kinds'

test('a workout has the usual kind of its zone, unless its type has a kind of its own in that zone', () => {
  // Steps has its own kind in Sprint, while Ramps falls back to intervalsAnaerobic there. A null
  // type also gets the zone's kind.
  const kinds = [
    workoutTypeZoneKey(Type.Intervals, Zone.Endurance),
    workoutTypeZoneKey(Type.Steps, Zone.Sprint),
    workoutTypeZoneKey(Type.Ramps, Zone.Sprint),
    workoutTypeZoneKey(null, Zone.SweetSpot),
    workoutTypeZoneKey(Type.Intervals, Zone.Missing),
  ]
  expect(kinds).toEqual(['sustainedEndurance', 'stepsAnaerobic', 'intervalsAnaerobic', 'sustainedSweetspot', undefined])
})

test('every kind of workout has a drawing that fills the whole width', () => {
  // Numeric enums also list their member names as values, so only the numbers are kept.
  const zones = Object.values(Zone).filter((zone) => typeof zone === 'number' && zone !== Zone.Missing) as Zone[]
  const types = Object.values(Type).filter((type) => typeof type === 'number') as Type[]
  const kinds = new Set(zones.flatMap((zone) => types.map((type) => workoutTypeZoneKey(type, zone))))
  expect(kinds.size).toBe(33)
  // The outline must start on the baseline at x 0 and drop back to it at x 184.
  for (const kind of kinds) expect(workoutKindSvg(kind)).toMatch(/M0 113L0\.0 .*L184\.0 [\d.]+V113Z/)
  // An unknown key yields an SVG without line segments instead of throwing.
  expect(workoutKindSvg('intervalsSweetSpot')).not.toContain('L')
})

test('every kind of workout with a drawing has a description of its own', () => {
  const kinds = Object.keys(drawings)
  const texts = kinds.flatMap((kind) => {
    const { title, text, goalTitle, goal, firstText, secondText, thirdText, closing } = workoutTypeDescription(kind)!
    return [title, text, goalTitle, goal, firstText, secondText, thirdText, ...(closing ? [closing] : [])]
  })
  expect(kinds).toHaveLength(34)
  // Seven texts per kind plus 28 optional closings make 266; a repeated text would shrink the set.
  expect(new Set(texts).size).toBe(34 * 7 + 28)
  expect(workoutTypeDescription('intervalsSweetSpot')).toBeUndefined()
})
