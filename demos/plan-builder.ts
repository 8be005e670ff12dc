// Builds a training plan as a member does with the application's plan builder, one step after another, and prints what the member would
// see.
import { type DateTime, Duration } from 'luxon'
import { reaction } from 'mobx'
import { ready } from '../src/core/services'
import { CustomPlanDiscipline } from '../src/enums/calendar'
import { ExperienceLevel } from '../src/enums/planning'
import { PlanService } from '../src/planning/coaching/current-plans'
import { PlanAdaptationsStore } from '../src/ui/planning/adaptations/store'
import { PlanBuilderViewModel } from '../src/ui/planning/plan-builder/model'
import { planBuilder } from '../src/ui/planning/plan-builder/services'
import { PlanBuilderStage, stageNames } from '../src/ui/planning/plan-builder/stages'
import { statsDisciplines } from '../src/ui/planning/plan-builder/week-stats'
import { PlanEventModel } from '../src/ui/planning/races/plan-event'
import type { SwitchChange } from '../standins/web-service/switches'
import { openCalendar } from './shared/calendar'
import { compareZones } from './shared/zones'

const [, program, role, url = ''] = process.argv as [string, string, string?, string?]
const print = console.log

// Silences the log of the application's services, so that only this demo's results are printed.
if (role) console.log = console.debug = () => {}
if (role === 'build') await build()
else await compareZones(program, 'build')

async function build() {
  const unasked = { adaptStatusCheck: async () => {} } as unknown as PlanAdaptationsStore
  const { services, sync } = await openCalendar(url, [...planBuilder, ready(unasked, PlanAdaptationsStore)])
  const plans = services.get(PlanService)
  const vm = services.get(PlanBuilderViewModel)
  await plans.refresh()

  /** Prints which fields of the plan builder's current step keep the member from continuing. */
  const showFaults = () => {
    if (vm.currentStageContinueEnabled && !vm.errorStateMessage) return
    const { PlanName, StartDate } = PlanBuilderStage
    const own = { [PlanName]: ['planName'], [StartDate]: ['startDate'] }[vm.stage as number]
    const fields = own ?? (vm.stage > StartDate ? vm.errors.map(({ property }) => property) : [])
    const races = vm.allEvents.map((race) => race.errors[0] && `${race.name}: ${race.getFirstErrorMessage(race.errors[0].property)}`)
    const ofStage = vm.stage > StartDate ? [vm.errorStateMessage, ...races] : []
    const faults = [...ofStage, ...fields.map((field) => vm.getFirstErrorMessage(field))].filter(Boolean)
    for (const fault of faults.length ? faults : ['Nothing is chosen yet']) print(`  - ${fault}`)
  }
  reaction(
    () => vm.stage,
    (stage) => print(`\n${stageNames[stage]}`),
  )
  let asked: PlanBuilderStage | undefined
  const answer = async (said: string, change: () => void) => {
    if (asked !== vm.stage) showFaults()
    asked = vm.stage
    change()
    print(`  ${said}`)
    if (!vm.currentStageContinueEnabled) showFaults()
    await vm.next()
  }

  print(stageNames[vm.stage])
  await answer('Hill Season', () => vm.setModelProp('planName')('Hill Season'))
  await answer('4 hours a week', () => vm.setModelProp('pastHoursSelection')(4))
  await answer('What the service recommends', () => vm.setModelProp('selectedPlanVolumeOption')(vm.recommendedPlanVolume))
  await answer('Some', () => vm.setModelProp('experienceLevel')(ExperienceLevel.Mid))
  const start = vm.existingPlans.at(-1)!.end.plus({ days: 1 })
  await answer(dateText(start), () => vm.setModelProp('startDate')(start))

  vm.setUseExistingEvents(true)
  const lastGoal = vm.aEvents.at(-1)?.date ?? start
  for (const date of [start.plus({ days: 3 }), lastGoal.plus({ weeks: 9 })]) {
    const race = new PlanEventModel(vm.surroundingsOf(false), {
      id: 'hill-climb',
      name: 'Hill Climb',
      discipline: CustomPlanDiscipline.ClimbingRoadRace,
      date,
      duration: Duration.fromObject({ hours: 2 }),
      tss: 150,
    })
    await answer(`Hill Climb, ${dateText(date)}`, () => vm.addEvent(race))
  }
  await vm.next()
  showPlan()
  const before = hoursByBlock()

  const second = vm.planOverviewModel!.planBlocks[1]!
  print(`\nMore hours for ${second.phaseName}`)
  await vm.addOrUpdateVolumeChange({ start: second.start, end: second.weeks.at(-1)!.weekOf, change: 3 })
  const saved = showPlan()
  const changed = hoursByBlock().flatMap((hours, at) => (hours === before[at] ? [] : vm.planOverviewModel!.planBlocks[at]!.phaseName))
  print(`  Changed: ${changed.join(', ')}`)

  await set({ fail: { status: 500, path: 'v2/planbuilder' } })
  print('\nThe service refuses the plan')
  await vm.next()
  print(`  Still at "${stageNames[vm.stage]}"`)
  showFaults()
  await set({ fail: null })
  print('\nAgain')
  await vm.next()
  await sync.settled()
  await plans.refresh()

  const { id, name } = vm.existingPlans.at(-1)!
  print(`\n"${name}" is opened once more`)
  await vm.initFromId(id)
  print(showPlan(false) === saved ? '  It is what was saved' : '  It is something else:')
  if (showPlan(false) !== saved) {
    showPlan()
    process.exitCode = 1
  }
  process.exit()

  function hoursByBlock() {
    return vm.planOverviewModel!.planBlocks.map(({ weeks }) => weeks.reduce((sum, week) => sum + week.hours.toMillis(), 0))
  }

  function showPlan(isPrinted = true): string {
    const lines = vm.planOverviewModel!.planBlocks.flatMap((block) => [
      `  ${block.phaseName}: ${block.name}, ${block.start.toFormat('dd MMM')} to ${block.end.toFormat('dd MMM')}`,
      ...block.weeks.map((week) => {
        const figures = statsDisciplines.flatMap((discipline) => {
          const { duration, tss } = week.weekStats[discipline]
          return duration ? `${discipline} ${Duration.fromObject({ seconds: duration }).toFormat('h:mm')} h, TSS ${Math.round(tss)}` : []
        })
        const races = week.events.map((event) => `${event.name} on ${dateText(event.date!)}`)
        return `    ${week.weekOf.toFormat('dd MMM')}  ${[...figures, ...races].join('; ')}`
      }),
    ])
    const text = lines.join('\n')
    if (isPrinted) print(text)
    return text
  }
}

function dateText(date: DateTime) {
  return date.toFormat('EEE dd MMM')
}

async function set(change: SwitchChange) {
  const headers = { 'content-type': 'application/json' }
  await fetch(`${url}/standin/switches`, { method: 'PUT', headers, body: JSON.stringify(change) })
}
