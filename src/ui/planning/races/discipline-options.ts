import { CustomPlanDiscipline } from '../../../enums/calendar'
import { translate } from '../../../members/locale/catalog'
import { DisciplineCategory, disciplineCategories, type EventKind, eventKinds } from '../../../planning/disciplines'
import { disciplineMessages } from './messages'

/** Option in the list from which the member selects a race's discipline. Headings and lines between categories can't be selected. */
export interface DisciplineOption {
  text: string
  value: number
  /** True if the stages of a stage race can have this discipline. */
  useAsTargetDiscipline: boolean
  disabled: boolean
  discipline?: EventKind
}

const { RoadRacing, Triathlon, OffRoad, Other } = DisciplineCategory
const order = [RoadRacing, Triathlon, OffRoad, Other]
const line = '-'.repeat(14)

export function disciplineOptions(excludeStageRace = false): DisciplineOption[] {
  const kinds = eventKinds.filter(({ discipline }) => !excludeStageRace || discipline !== CustomPlanDiscipline.DISPLAY_ONLY_STAGE_RACE)
  const prompt = {
    text: translate(disciplineMessages.choose),
    value: CustomPlanDiscipline.UNSPECIFIED_EVENT_TYPE,
    useAsTargetDiscipline: true,
    disabled: false,
  }
  // Headings and lines in the list of disciplines need values that no discipline has. So they get the numbers below the lowest discipline.
  let heading = CustomPlanDiscipline.DISPLAY_ONLY_STAGE_RACE as number
  return [
    prompt,
    ...order.flatMap((wanted): DisciplineOption[] => {
      const { name, canBeTarget: useAsTargetDiscipline } = disciplineCategories.find(({ category }) => category === wanted)!
      const ofCategory = kinds.filter(({ category }) => category === wanted)
      if (ofCategory.length === 0) return []
      return [
        { text: line, value: --heading, useAsTargetDiscipline, disabled: true },
        { text: translate(name), value: --heading, useAsTargetDiscipline, disabled: true },
        ...ofCategory.map((discipline) => ({
          text: translate(discipline.name),
          value: discipline.discipline,
          useAsTargetDiscipline,
          disabled: false,
          discipline,
        })),
      ]
    }),
  ]
}
