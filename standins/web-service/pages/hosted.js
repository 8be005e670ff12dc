// The page that an application shows for every screen of the maker's web site. `gf` is there only inside the application.

/** @typedef {{ id: string | number, [key: string]: any }} Row */
/** @type {{ postMessage(message: object): Promise<unknown> } | undefined} */
const application = Reflect.get(window, 'gf')
const main = /** @type {HTMLElement} */ (document.getElementById('page'))
const drawer = /** @type {HTMLDialogElement} */ (document.getElementById('drawer'))

const outsideRide = 810
const test = 776
const rampTest = 385142

/** @param {string} path @param {RequestInit} [options] @returns {Promise<any>} */
async function ask(path, options) {
  const headers = { 'GlimmerFenn-JsonFormat': 'camel-case', 'Content-Type': 'application/json' }
  const response = await fetch(`/app/api/${path}`, { headers, ...options })
  if (response.status === 401) location.replace(`/auth/basic-or-redirect?path=${encodeURIComponent(location.pathname + location.search)}`)
  const text = await response.text()
  const answer = text && JSON.parse(text)
  if (!response.ok) throw new Error(answer.message)
  return answer
}

/** @param {string} path @param {(string | number)[]} ids @returns {Promise<Row[]>} */
const rows = async (path, ids) => (ids.length ? ask(`${path}?ids=${ids}`) : [])
/** @param {Row[]} stubs */
const idsOf = (stubs) => stubs.map(({ id }) => id)
/** @param {string} path @returns {Promise<Row[]>} */
const all = async (path) => rows(path, idsOf(await ask(path)))

/**
 * @param {string} tag @param {Record<string, any>} properties @param {(Node | string | number)[]} content
 * @returns {any}
 */
function element(tag, properties, ...content) {
  const made = Object.assign(document.createElement(tag), properties)
  made.append(...content.map((part) => (part instanceof Node ? part : String(part))))
  return made
}

/** @param {string | number} value @param {string} name */
const figure = (value, name) => element('div', { className: 'figure' }, element('strong', {}, value), name)
/** @param {string} title @param {string} note @param {Node | string | number} end */
const lines = (title, note, end) => [element('span', {}, element('strong', {}, title), element('div', { className: 'quiet' }, note)), end]
/** @param {string} label @param {() => void} onclick */
const mainButton = (label, onclick) => element('button', { className: 'main', onclick }, label)

/** @param {number} seconds */
const clock = (seconds) => `${Math.floor(seconds / 3600)}:${String(Math.round((seconds % 3600) / 60)).padStart(2, '0')} h`
/** @param {string} duration "PT" with hours, minutes and seconds */
const seconds = (duration) =>
  [...duration.matchAll(/([\d.]+)([HMS])/g)].reduce(
    (sum, [, n, unit]) => sum + Number(n) * { H: 3600, M: 60, S: 1 }[/** @type {'S'} */ (unit)],
    0,
  )
/** @param {string | Date} date @param {Intl.DateTimeFormatOptions} options */
const dated = (date, options) => new Date(date).toLocaleDateString('en', options)

/** The course of a workout as a shape, from the rows of minutes and percent in its text. @param {string} text */
function courseShape(text) {
  const course = text.split('[COURSE DATA]')[1]?.split('[END')[0] ?? ''
  const points = course
    .trim()
    .split(/\r?\n/)
    .map((line) => line.split('\t').map(Number))
  const length = points.at(-1)?.[0] ?? 1
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg')
  svg.setAttribute('viewBox', `0 0 ${length} 160`)
  svg.setAttribute('preserveAspectRatio', 'none')
  const shape = document.createElementNS('http://www.w3.org/2000/svg', 'polygon')
  shape.setAttribute('points', `0,160 ${points.map(([minute, percent]) => `${minute},${160 - Number(percent)}`).join(' ')} ${length},160`)
  svg.append(shape)
  return svg
}

/**
 * The application has panels for what stands on the calendar, for workouts and for weeks.
 * @param {{ id: string | number } | { workoutId: string | number } | { day: string }} item
 */
function openItem(item) {
  dismissDrawers()
  void application?.postMessage({ type: 'open-item', ...item })
}

/** @param {Row} workout @param {string} [plannedActivityId] */
function loadWorkout(workout, plannedActivityId) {
  dismissDrawers()
  void application?.postMessage({ type: 'load-workout', workoutId: workout.id, plannedActivityId })
}

/** @param {Row} workout */
function openWorkout(workout) {
  drawer.replaceChildren(
    element('h1', {}, workout.name),
    element('p', { className: 'quiet' }, workoutFigures(workout)),
    courseShape(workout.data),
    element(
      'div',
      { className: 'buttons' },
      mainButton('Load Workout', () => loadWorkout(workout)),
      element('button', { onclick: () => openItem({ workoutId: workout.id }) }, 'Details'),
    ),
    element('button', { onclick: dismissDrawers }, 'Close'),
    element('p', {}, workout.description),
    element('p', {}, workout.goals ?? ''),
  )
  drawer.showModal()
}

/** @param {Row} workout */
const workoutFigures = ({ duration, tss, progressionLevel }) =>
  [clock(seconds(duration)), `TSS ${Math.round(tss)}`, progressionLevel && `Level ${progressionLevel}`].filter(Boolean).join(' · ')

async function workoutsPage() {
  const [catalogue, zones] = await Promise.all([all('v4/workouts'), all('v1/progressions')])
  const workouts = catalogue.filter(({ type }) => type !== outsideRide)
  const zoneNames = new Map(zones.map(({ id, text }) => [id, text]))
  const list = element('div', { className: 'list' })
  const show = (wanted = '') => {
    const found = workouts.filter(({ name, progressionId }) =>
      `${name} ${zoneNames.get(progressionId)}`.toLowerCase().includes(wanted.toLowerCase()),
    )
    const buttons = found.map((workout) =>
      element(
        'button',
        { className: 'row', onclick: () => openWorkout(workout) },
        ...lines(workout.name, zoneNames.get(workout.progressionId) ?? 'No zone', workoutFigures(workout)),
      ),
    )
    list.replaceChildren(...(buttons.length ? buttons : [element('p', {}, `No workout is called "${wanted}".`)]))
  }
  show()
  const search = element('input', {
    type: 'search',
    placeholder: 'Search by name or zone',
    ariaLabel: 'Search workouts',
    oninput: () => show(search.value),
  })
  return [element('h1', {}, 'Workouts'), search, list]
}

/** @param {string} groupId */
function joinGroup(groupId) {
  dismissDrawers()
  void application?.postMessage({ type: 'load-workout', groupId })
}

/** Shows the code of the new room. @param {Row} workout */
async function createGroup(workout) {
  const { id } = await ask('v1/groupworkouts', { method: 'PUT', body: JSON.stringify({ workoutId: workout.id }) })
  const code = element('p', { className: 'code' }, id)
  drawer.replaceChildren(
    element('h1', {}, workout.name),
    element('p', { className: 'quiet' }, 'Whoever has this code can ride along:'),
    code,
    element(
      'div',
      { className: 'buttons' },
      mainButton('Continue to Workout', () => joinGroup(id)),
      element('button', { onclick: () => navigator.clipboard.writeText(id) }, 'Copy Code'),
    ),
    element('button', { onclick: dismissDrawers }, 'Close'),
  )
  drawer.showModal()
}

async function groupWorkoutsPage() {
  // Everybody would end a test at another time. A ramp test is made for that.
  const workouts = (await all('v4/workouts')).filter(({ id, type }) => id === rampTest || ![outsideRide, test].includes(type))
  const code = element('input', { placeholder: 'Code', ariaLabel: 'Code of a group workout', autocomplete: 'off', required: true })
  /** @param {Event} event */
  const onsubmit = (event) => {
    event.preventDefault()
    joinGroup(code.value)
  }
  const rows = workouts.map((workout) =>
    element(
      'div',
      { className: 'row' },
      ...lines(workout.name, workoutFigures(workout), element('button', { onclick: () => createGroup(workout) }, 'Create')),
    ),
  )
  return [
    element('h1', {}, 'Group Workouts'),
    element('form', { className: 'buttons', onsubmit }, code, element('button', { className: 'main' }, 'Join')),
    element('h2', {}, 'Ride With Friends'),
    element('div', { className: 'list' }, ...rows),
  ]
}

async function calendarPage() {
  const { plannedActivities, activities } = await ask('v1/prime?p=7&f=7')
  const [planned, done] = await Promise.all([
    rows('v3/plannedactivities', idsOf(plannedActivities)),
    rows('v1/activities', idsOf(activities)),
  ])
  const workouts = await rows(
    'v4/workouts',
    [...planned, ...done].flatMap(({ workoutId }) => workoutId ?? []),
  )
  /** @param {Row} item */
  const workoutOf = ({ workoutId }) => workouts.find(({ id }) => id === workoutId)
  const monday = new Date()
  monday.setHours(0, 0, 0, 0)
  monday.setDate(monday.getDate() - ((monday.getDay() + 6) % 7))
  const days = Array.from({ length: 7 }, (_, index) => {
    const day = new Date(monday)
    day.setDate(day.getDate() + index)
    const isoDay = `${day.getFullYear()}-${String(day.getMonth() + 1).padStart(2, '0')}-${String(day.getDate()).padStart(2, '0')}`
    const rides = done.filter(({ dateTime }) => new Date(dateTime).toDateString() === day.toDateString())
    const plans = planned.filter(({ date, workoutRecordId }) => date.startsWith(isoDay) && !workoutRecordId)
    const items = [
      ...rides.map((ride) => rideRow(ride, workoutOf(ride))),
      ...plans.map((plan) => {
        const workout = workoutOf(plan)
        const texts = lines(plan.name || workout?.name || 'Training', 'Planned', workout ? workoutFigures(workout) : '')
        const row = element('button', { className: 'row', onclick: () => openItem({ id: plan.id }) }, ...texts)
        // Outside only a head unit shows the workout.
        if (!workout || workout.type === outsideRide) return row
        return element(
          'div',
          { className: 'buttons' },
          row,
          element('button', { onclick: () => loadWorkout(workout, String(plan.id)) }, 'Load Workout'),
        )
      }),
    ]
    return [
      element(
        'h2',
        {},
        element(
          'button',
          { className: 'date', onclick: () => openItem({ day: isoDay }) },
          dated(day, { weekday: 'long', day: 'numeric', month: 'long' }),
        ),
      ),
      element('div', { className: 'list' }, ...(items.length ? items : [element('span', { className: 'quiet' }, 'Nothing planned')])),
    ]
  })
  openRidden(done)
  return [element('h1', {}, 'This Week'), ...days.flat()]
}

/** After a ride the application asks for the calendar with the service's own number of that ride. @param {Row[]} rides */
function openRidden(rides) {
  const number = Number(new URLSearchParams(location.search).get('activityId'))
  const ride = number && rides.find(({ id }) => Number.parseInt(String(id).slice(0, 8), 16) === number)
  if (!ride) return
  history.replaceState(null, '', location.pathname)
  openItem({ id: ride.id })
}

/** @param {Row} ride @param {Row} [workout] */
const rideRow = (ride, workout) =>
  element('button', { className: 'row', onclick: () => openItem({ id: ride.id }) }, ...rideLines(ride, workout))

/** @param {Row} ride @param {Row} [workout] */
const rideLines = (ride, workout) =>
  lines(
    ride.externalName ?? ride.outsideInfo?.workoutName ?? workout?.name ?? 'Free Ride',
    `Done on ${dated(ride.dateTime, { weekday: 'short', day: 'numeric', month: 'short' })}`,
    [clock(ride.activeDuration ?? ride.duration), ride.tss != null && `TSS ${Math.round(ride.tss)}`].filter(Boolean).join(' · '),
  )

/** @param {string} day */
const dayText = (day) => dated(day, { day: 'numeric', month: 'long', timeZone: 'UTC' })

/** The plans that run or are to come, by their blocks. */
async function plansPage() {
  const all = /** @type {Row[]} */ (await ask('v1/customplans/current'))
  const plans = all.filter(({ end }) => Date.parse(end) + 86_400_000 > Date.now()).sort((a, b) => a.start.localeCompare(b.start))
  const shown = plans.map(async (plan) => {
    const { phases } = await ask(`v2/planbuilder/custom-plan?customPlanId=${plan.id}`)
    const blocks = /** @type {Row[]} */ (phases).map(({ planName, start, end, volume }) =>
      element('div', { className: 'row' }, ...lines(planName, `${dayText(start)} to ${dayText(end)}`, `Volume ${volume}`)),
    )
    const onclick = async () => {
      await ask(`v2/plannedactivitygroups?groupId=${plan.plannedActivityGroupId}`, { method: 'DELETE' })
      await show()
    }
    return [element('h2', {}, plan.name), element('div', { className: 'list' }, ...blocks), element('button', { onclick }, 'Delete Plan')]
  })
  return [
    ...(await invitation()),
    element('h1', {}, 'Training Plans'),
    ...(await Promise.all(shown)).flat(),
    ...(plans.length ? [] : [element('p', {}, 'You have no plan yet.')]),
    await buildButton(plans.at(-1)),
  ]
}

/** Applications lead here with a race for a plan that has to be changed by hand. */
async function invitation() {
  const planId = /\/plan-builder\/([^/]+)$/.exec(location.pathname)?.[1]
  const raceId = new URLSearchParams(location.search).get('activityId')
  if (!planId || !raceId) return []
  const [{ input }, [race]] = await Promise.all([
    ask(`v2/planbuilder/custom-plan?customPlanId=${planId}`),
    rows('v3/plannedactivities', [raceId]),
  ])
  if (!race) return []
  const add = async () => {
    await ask(`v2/planbuilder/add-race?plannedActivityId=${raceId}`, { method: 'PUT', body: '{}' })
    await navigateToPage('plans')
  }
  return [element('h1', {}, `Add ${race.name} on ${dayText(race.date)} to ${input.name}?`), mainButton('Add Event', add)]
}

/** Builds a plan from today, or from the end of the last one, to the next goal with all races on the way. @param {Row} [last] */
async function buildButton(last) {
  const today = `${new Date().toISOString().slice(0, 10)}T00:00:00.000Z`
  const startDate = last ? new Date(Date.parse(last.end) + 86_400_000).toISOString() : today
  const { events, stageEventModels } = await ask(`v2/planbuilder/existing-events?startDate=${startDate}`)
  /** @param {Row} race */
  const isGoal = ({ racePriority, date }) => racePriority === 3 && Date.parse(date) >= Date.parse(startDate) + 7 * 86_400_000
  const stages = /** @type {Row[]} */ (stageEventModels).flatMap(({ activities }) => activities)
  const goal = [...events, ...stages].filter(isGoal).sort((a, b) => a.date.localeCompare(b.date))[0]
  if (!goal) return element('p', { className: 'quiet' }, 'Plan an A race, and a plan can lead to it.')
  /** @param {Row} race */
  const isOnWay = (race) => (race.startDate ?? race.date) <= goal.date
  const [existingEvents, existingStageEvents] = [events.filter(isOnWay), stageEventModels.filter(isOnWay)]
  const races = /** @type {Row[]} */ ([...existingEvents, ...existingStageEvents.flatMap((/** @type {Row} */ race) => race.activities)])
  /** @param {number} priority */
  const ofPriority = (priority) =>
    races
      .filter(({ racePriority }) => racePriority === priority)
      .map(({ id, date, discipline, plannedActivityGroupId }) => ({ id, date, discipline, stageEventId: plannedActivityGroupId }))
  const button = element('button', { className: 'main', title: `It leads to ${goal.name}` }, 'Build Plan')
  button.onclick = async () => {
    // Pressed twice it would build two.
    button.disabled = true
    const none = {
      vacations: [],
      volumeChanges: [],
      planChanges: [],
      trainingDayChanges: [],
      defaultTrainingDays: null,
      noGoalEvents: null,
    }
    const input = {
      ...{ ...none, name: `Road to ${goal.name}`, startDate, discipline: goal.discipline, experienceLevel: 2, defaultVolume: 1 },
      ...{ aEvents: ofPriority(3), bEvents: ofPriority(2), cEvents: ofPriority(1), useOpeners: true, useMastersPlan: false },
    }
    const body = JSON.stringify({ input, activities: [], stageEvents: [], existingEvents, existingStageEvents })
    try {
      await ask('v2/planbuilder/custom-plan', { method: 'POST', body })
      await show()
    } finally {
      button.disabled = false
    }
  }
  return button
}

async function careerPage() {
  const member = await ask('v4/members')
  const { activities } = await ask('v1/prime?p=30&f=1')
  const rides = await rows('v1/activities', idsOf(activities))
  const latest = rides.sort((a, b) => b.dateTime.localeCompare(a.dateTime)).slice(0, 10)
  const workouts = await rows(
    'v4/workouts',
    latest.flatMap(({ workoutId }) => workoutId ?? []),
  )
  return [
    element('h1', {}, `${member.firstName} ${member.lastName}`.trim() || member.username),
    element(
      'div',
      { className: 'figures' },
      figure(`${member.ftp} W`, 'FTP'),
      figure((member.ftp / member.weightKg).toFixed(2), 'Watts per kilogram'),
    ),
    element('h2', {}, 'Last Rides'),
    element(
      'div',
      { className: 'list' },
      ...latest.map((ride) =>
        rideRow(
          ride,
          workouts.find(({ id }) => id === ride.workoutId),
        ),
      ),
      ...(latest.length ? [] : ['Your finished rides will stand here.']),
    ),
  ]
}

const languages = 'zh-CN zh-TW nl en-US fr-FR de it-IT ja-JP ko pt-BR pt-PT ru es-419 es-ES'.split(' ')

/** The application follows at once. @param {Row} member */
function languageChoice(member) {
  const options = languages.map((code) =>
    element(
      'option',
      { value: code, selected: code === member.locale },
      new Intl.DisplayNames(code, { type: 'language' }).of(code) ?? code,
    ),
  )
  const choose = async (/** @type {Event} */ { target }) => {
    const locale = /** @type {HTMLSelectElement} */ (target).value
    await ask('v4/members', { method: 'PUT', body: JSON.stringify({ ...(await ask('v4/members')), locale }) })
    application?.postMessage({ type: 'locale-changed', locale })
  }
  return element('select', { onchange: choose }, ...options)
}

async function accountPage() {
  const member = await ask('v4/members')
  const profile = {
    'User name': member.username,
    Email: member.email,
    Weight: `${member.weightKg} kg`,
    FTP: `${member.ftp} W`,
    'Time zone': member.tzdbIdentifier,
  }
  return [
    element('h1', {}, 'Account'),
    element(
      'div',
      { className: 'list' },
      ...Object.entries(profile).map(([name, value]) => element('div', { className: 'row' }, name, element('strong', {}, value))),
      element('label', { className: 'row' }, 'Language', languageChoice(member)),
    ),
    mainButton('Log Out', () => application?.postMessage({ type: 'logout' })),
  ]
}

/** Applications open the survey while they still upload its ride. @param {string} ride */
async function arrivalOf(ride) {
  const ours = visit
  main.replaceChildren(element('h1', {}, 'Rate Your Ride'), element('p', {}, 'Your ride is on its way…'))
  for (let tries = 0; tries < 60 && ours === visit; tries++) {
    const isHere = await ask(`v1/activities/${ride}`).then(
      () => true,
      () => false,
    )
    if (isHere) return
    await new Promise((resolve) => setTimeout(resolve, 1000))
  }
  throw new Error('the ride has not arrived')
}

async function surveyPage() {
  const ride = new URLSearchParams(location.search).get('workoutRecordGuid')
  if (!ride) return [element('h1', {}, 'No ride to rate')]
  await arrivalOf(ride)
  const options = await ask(`v2/surveyresponses/options/${ride}`)
  /** @param {string} question @param {Row[]} answers @param {Row} [effort] */
  const choice = (question, answers, effort) => [
    element('h1', {}, question),
    element(
      'div',
      { className: 'list' },
      ...answers.map((answer) => {
        const next = () =>
          !effort && answer.children.length
            ? main.replaceChildren(...choice('What made it so?', answer.children, answer))
            : save(effort ?? answer, effort && answer)
        return element('button', { className: 'row', onclick: next }, answer.text)
      }),
    ),
  ]
  /** @param {Row} effort @param {Row} [reason] */
  const save = async (effort, reason) => {
    const time = new Date().toISOString()
    const answer = {
      id: ride,
      created: time,
      updated: time,
      rpeSurveyElementId: effort.elementId,
      struggleReasonSurveyElementId: reason?.elementId ?? null,
      text: null,
    }
    await ask('v2/surveyresponses', { method: 'PUT', body: JSON.stringify(answer) })
    await navigateToPage('calendar')
  }
  return choice('How hard was this ride?', options)
}

/**
 * The pages of the site by their paths, with a member's name for "*". A page without content shows its title.
 * Live ones are drawn again when the service reports a change.
 * @type {Record<string, { path: string, title: string, content?: () => Promise<(Node | string)[]>, live?: boolean }>}
 */
const pages = {
  career: { path: '/app/career/*', title: 'Career', content: careerPage, live: true },
  calendar: { path: '/app/calendar/*', title: 'Calendar', content: calendarPage, live: true },
  plans: { path: '/app/plans/*', title: 'Plans', content: plansPage, live: true },
  'browse-workouts': { path: '/app/workouts/list', title: 'Workouts', content: workoutsPage },
  workouts: { path: '/app/workouts', title: 'Workouts', content: workoutsPage },
  pedalpick: { path: '/app/cycling/pedalpick', title: 'Pedalpick' },
  'group-workouts': { path: '/app/group-workouts', title: 'Group Workouts', content: groupWorkoutsPage },
  account: { path: '/app/profile', title: 'Account', content: accountPage },
  'getting-started': { path: '/app/getting-started', title: 'Getting Started' },
  'post-workout': { path: '/app/post-workout-survey', title: 'Rate Your Ride', content: surveyPage },
  blank: { path: '/app/blank', title: '' },
}

const base = '/app/embedded'
const pathname = () => location.pathname.slice(base.length)
const current = () =>
  Object.keys(pages).find((name) => new RegExp(`^${pages[name]?.path.replace('*', '[^/]+')}(/|$)`).test(pathname())) ?? 'blank'
let visit = 0

async function show() {
  const ours = ++visit
  const { title, content } = /** @type {typeof pages[string]} */ (pages[current()])
  let parts = [element('h1', {}, title)]
  try {
    if (content) parts = await content()
  } catch (error) {
    parts = [element('h1', {}, title), element('p', {}, `This page could not be loaded: ${error}`), mainButton('Try Again', show)]
  }
  if (ours === visit) main.replaceChildren(...parts)
}

/** Counts them, as the last one asked for is the one that counts. */
let navigations = 0

/** Called by the application. `search` is the rest of the address: a query or a path. @param {string} name @param {string} [search] */
async function navigateToPage(name, search = '') {
  // What lies below a page comes escaped, and once more as a parameter.
  const below = new URLSearchParams(search).get('subPage')
  if (below) search = `/${decodeURIComponent(below)}`
  const path = pages[name]?.path ?? '/app/blank'
  const navigation = ++navigations
  const username = path.includes('*') ? (await ask('v4/members')).username : ''
  if (navigation !== navigations) return
  history.pushState(null, '', base + path.replace('*', encodeURIComponent(username)) + search)
  dismissDrawers()
  void application?.postMessage({ type: 'page-changed', page: current(), pathname: pathname(), search: location.search })
  await show()
}

/** Called by the application with every message of the hub. @param {{ name: string, params?: Record<string, any> }} message */
function messageFromApp({ name, params }) {
  if (name === 'ShowPostWorkoutSurvey')
    void navigateToPage('post-workout', `?${new URLSearchParams({ workoutRecordGuid: params?.workoutRecordGuid })}`)
  else if (pages[current()]?.live) void show()
}

function dismissDrawers() {
  drawer.close()
}

Object.assign(window, { navigateToPage, messageFromApp, dismissDrawers })
window.addEventListener('popstate', show)
void show().then(() => application?.postMessage({ type: 'ready', needsInitialPage: current() === 'blank' }))
