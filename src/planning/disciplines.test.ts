/*
 * Checks the distances of triathlon legs and the order in which planned activities are sorted.
 */
import { DateTime, Duration } from 'luxon'
import { expect, test } from 'vitest'
import { ActivityType } from '../enums/activity'
import { CustomPlanDiscipline } from '../enums/calendar'
import { translate } from '../members/locale/catalog'
import { compareDemand, eventKinds, standardDistance } from './disciplines'

test('the legs of a triathlon have standard distances', () => {
  const { OlympicTriathlon, GranFondo } = CustomPlanDiscipline
  const { Swimming, Cycling, Running, Rowing } = ActivityType
  expect([Swimming, Cycling, Running].map((sport) => standardDistance(OlympicTriathlon, sport))).toEqual([1500, 40_000, 10_000])
  // The messages contain the numbers of the enum members, so renumbering those breaks these
  // checks.
  expect(() => standardDistance(GranFondo, Cycling)).toThrow("Discipline 4 isn't a kind of Triathlon!")
  expect(() => standardDistance(OlympicTriathlon, Rowing)).toThrow("Activity 11 isn't a kind of Triathlon activity!")
  expect(translate(eventKinds.find(({ discipline }) => discipline === GranFondo)!.name)).toBe('Gran Fondo')
})

test('activities are sorted by day, and those of one day by how demanding they are', () => {
  const row = (name: string, day: number, tss: number, intensity: number | null, minutes: number) => ({
    name,
    tss,
    intensity,
    date: DateTime.utc(2026, 3, day),
    duration: Duration.fromObject({ minutes }),
  })
  // Of day 4, 'easy' is last for its lowest tss. 'without' comes just before it, as its null
  // intensity counts as 0 in spite of its 120 minutes. 'long' wins by duration. 'Beta' and 'alpha'
  // differ only in name, where the later one in the alphabet comes first, whatever its case.
  const sorted = [
    row('next day', 5, 200, 90, 60),
    row('easy', 4, 50, 60, 90),
    row('alpha', 4, 80, 70, 60),
    row('Beta', 4, 80, 70, 60),
    row('long', 4, 80, 70, 90),
    row('without', 4, 80, null, 120),
  ].sort(compareDemand)
  expect(sorted.map(({ name }) => name)).toEqual(['long', 'Beta', 'alpha', 'without', 'easy', 'next day'])
})
