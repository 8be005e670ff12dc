import { AnnotationColorId, AnnotationType as Kind } from '../../enums/calendar'
import type { AnnotationColorRow, AnnotationTypeRow } from '../tables/annotations'
import { catalogueDate } from './catalogue-date'

export const annotationTypes: AnnotationTypeRow[] = Object.entries({
  Note: Kind.Note,
  Sickness: Kind.Sickness,
  Injury: Kind.Injury,
  'Time Off': Kind.TimeOff,
  'Stage Race': Kind.StageRace,
  'Custom Plan Start': Kind.CustomPlanStart,
  'Custom Plan Week': Kind.CustomPlanWeek,
  'Custom Plan Block': Kind.CustomPlanBlock,
  'Plan Start': Kind.PlanStart,
  'Plan Week': Kind.PlanWeek,
}).map(([name, id]) => ({ id, name, updated: catalogueDate }))

const palette = [
  { display: 'Grey', lightHex: '#373737', darkHex: '#DBDBDB' },
  { display: 'Red', lightHex: '#C7251A', darkHex: '#FF6161' },
  { display: 'Orange', lightHex: '#D26A37', darkHex: '#FF8449' },
  { display: 'Yellow', lightHex: '#BB8D0F', darkHex: '#F4D255' },
  { display: 'Green', lightHex: '#377C1C', darkHex: '#9AC977' },
  { display: 'Blue', lightHex: '#1A60C0', darkHex: '#45A1DF' },
  { display: 'Turquoise', lightHex: '#007F8F', darkHex: '#5BCFF6' },
  { display: 'Purple', lightHex: '#7B2CB1', darkHex: '#C092FF' },
]

/**
 * The colours that members can choose for notes, time off and other annotations of the calendar: eight for each type. The first one is its
 * default.
 */
export const annotationColors: AnnotationColorRow[] = [Kind.Note, Kind.Sickness, Kind.Injury, Kind.TimeOff, Kind.StageRace].flatMap(
  (type) => {
    const first = AnnotationColorId[Kind[type] as keyof typeof AnnotationColorId]
    return palette.map((color, at) => ({ id: first + at, annotationTypeId: type, ...color, updated: catalogueDate }))
  },
)
