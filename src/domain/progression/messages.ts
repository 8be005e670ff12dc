/*
 * Gives training zones their English names; `ProgressionId.Missing` has no entry, so code that
 * looks up a name must handle that id itself.
 */
import { ProgressionId } from '../../enums/progression'
import { defineMessages } from '../../members/locale/catalog'

export const englishZoneNames = {
  [ProgressionId.Endurance]: 'Endurance',
  [ProgressionId.Tempo]: 'Tempo',
  [ProgressionId.SweetSpot]: 'Sweet Spot',
  [ProgressionId.Threshold]: 'Threshold',
  [ProgressionId.VO2Max]: 'VO2 Max',
  [ProgressionId.Anaerobic]: 'Anaerobic',
  [ProgressionId.Sprint]: 'Sprint',
}

export const zoneNames = defineMessages(englishZoneNames)
