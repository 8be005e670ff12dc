import { setImmediate as allJobsDone } from 'node:timers/promises'
import { DateTime } from 'luxon'
import { autorun, observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { Random } from '../../tests/storm/random'
import { DocumentMessageBus } from '../core/bus/document-message-bus'
import { MessageBus } from '../core/bus/message-bus'
import { Locale } from '../enums/member'
import { AppDbContext } from '../planning/context'
import { EntityChangeManager } from './changes'
import type { DbConnection } from './connection'
import { toStored } from './converters'
import type { Model } from './model'
import type { DbSet } from './sets'
import { createTestDatabase, sampleRow } from './test-database'

/** `SEED=17 npx vitest run src/db/held-rows.random.test.ts` begins with history 17. */
const firstSeed = Number(process.env.SEED ?? 1)
const histories = 200
const steps = 40

const connection = await createTestDatabase()
const people = [
  { id: 7, locale: Locale.English },
  { id: 8, locale: Locale.German },
]
type Person = (typeof people)[number]

/** A table whose rows come, change and go. */
interface Kind {
  set(db: AppDbContext): DbSet
  /** How the columns are edited. No value comes twice, so that an old one is known when it returns. */
  edits: { readonly [column: string]: (value: number) => unknown }
  /** What a screen shows of a row, and what a member must see there. */
  shows(row: any): unknown[]
  sql: string
  /** The second thing shown. Some lists have only the rows in which it's positive. */
  balance?: string
  include?: string
}

const eitherSide = (value: number) => (value % 2 ? value : -value)
const inSeconds = (column: string) => `(${column} - 621355968000000000) / 10000000`
const kinds: Kind[] = [
  {
    set: (db) => db.annotations,
    edits: { colorId: eitherSide, title: (value) => `Title ${value}` },
    shows: ({ id, colorId, title }) => [id, colorId, title],
    sql: 'SELECT id, colorId, title FROM Annotation WHERE memberId = :id',
    balance: 'colorId',
  },
  {
    set: (db) => db.memberSettings,
    edits: { value: (value) => value },
    shows: ({ id, value }) => [id, value],
    sql: `SELECT id, json_extract(value, '$') FROM MemberSetting WHERE memberId = :id`,
  },
  {
    set: (db) => db.workouts,
    edits: { tss: eitherSide, name: (value) => `Name ${value}`, goals: (value) => `Goals ${value}` },
    shows: ({ id, tss, name, goals, favorite }) => [id, tss, name, goals, favorite?.updated.toSeconds() ?? null],
    sql: `SELECT w.id, w.tss, w.name, COALESCE(t.goalDescription, w.goals), ${inSeconds('f.updated')} FROM Workout w
      LEFT JOIN Workout_Translation t ON t.workoutId = w.id AND t.locale = :locale
      LEFT JOIN WorkoutFavorite f ON f.workoutId = w.id AND f.memberId = :id`,
    balance: 'tss',
    include: 'favorite',
  },
  {
    set: (db) => db.workoutFavorites,
    edits: { updated: (value) => DateTime.fromSeconds(value) },
    shows: ({ id, updated }) => [id, updated.toSeconds()],
    sql: `SELECT workoutId, ${inSeconds('updated')} FROM WorkoutFavorite WHERE memberId = :id`,
  },
  {
    set: (db) => db.workoutTranslations,
    edits: { goals: (value) => `Ziele ${value}` },
    shows: ({ id, goals }) => [id, goals],
    sql: 'SELECT workoutId, goalDescription FROM Workout_Translation WHERE locale = :locale',
  },
]

test('three windows show what the database has, in whatever order they write, ask and hear of it', async () => {
  for (let seed = firstSeed; seed < firstSeed + histories; seed++) {
    const history = await History.run(seed, steps)
    if (history.faults.length) await explain(seed)
  }
}, 90_000)

/** Whoever has to read the history gets the shortest beginning that fails. */
async function explain(seed: number) {
  for (let length = 1; length <= steps; length++) {
    const { faults, events } = await History.run(seed, length)
    expect(faults, `SEED=${seed}\n${events.join('\n')}\n`).toEqual([])
  }
}

class History {
  readonly events: string[] = []
  readonly faults: string[] = []
  readonly random: Random
  readonly #unfinished = new Set<string>()
  readonly #onTheWay = new Map<string | symbol, (() => void)[]>()
  readonly #ids = new Map<string, (string | number)[]>()
  /** What each column of each row has had; undefined where the row was deleted. */
  readonly #past = new Map<string, unknown[]>()
  #value = 0

  static async run(seed: number, length: number): Promise<History> {
    const history = new History(seed)
    await history.#run(length)
    return history
  }

  private constructor(seed: number) {
    this.random = new Random(seed)
  }

  async #run(length: number) {
    for (const kind of kinds) connection.db.exec(`DELETE FROM ${tableOf(kind).tableName}`)
    const windows = this.#openWindows()
    for (let step = 0; step < length; step++) {
      const window = this.random.of(windows)
      if (step < 8) window.create()
      else window.act()
      for (let arrivals = this.random.below(8); arrivals > 0; arrivals--) await this.#arrive()
    }
    for (const window of windows) if (!window.person) window.signIn(this.random.of(people))
    await this.#settle()
    for (const window of windows) window.check()
    await this.#settle()
    for (const window of windows) window.close()
    this.faults.push(...[...this.#unfinished].map((event) => `${event}: never ended`))
  }

  newValue() {
    return ++this.#value
  }

  hasSeen(value: unknown) {
    return [...this.#past.values()].some((values) => values.includes(value))
  }

  /** Those that a table has ever had, where rows have a member those of this one. None comes again once it's deleted. */
  idsOf(kind: Kind, { id }: Person): (string | number)[] {
    const { tableName, columns } = tableOf(kind)
    const key = columns.memberId ? `${tableName} of ${id}` : tableName
    const ids = this.#ids.get(key) ?? []
    this.#ids.set(key, ids)
    return ids
  }

  /** The work goes on beside all other. */
  begin(what: string, work: () => Promise<unknown>) {
    const event = `${this.events.push(what)}. ${what}`
    this.#unfinished.add(event)
    void work()
      .catch((error) => this.faults.push(`${event}: ${error}`))
      .finally(() => this.#unfinished.delete(event))
  }

  /** Completes when chance wants it. What goes the same way arrives in order. */
  travel(way: string | symbol = Symbol()): Promise<void> {
    return new Promise((arrive) => {
      this.#onTheWay.set(way, [...(this.#onTheWay.get(way) ?? []), arrive])
    })
  }

  async #arrive(): Promise<boolean> {
    if (!this.#onTheWay.size) return false
    const way = this.random.of([...this.#onTheWay.keys()])
    const [arrive, ...later] = this.#onTheWay.get(way)!
    if (later.length) this.#onTheWay.set(way, later)
    else this.#onTheWay.delete(way)
    arrive!()
    await allJobsDone()
    return true
  }

  async #settle() {
    do await allJobsDone()
    while (await this.#arrive())
  }

  #openWindows(): Window[] {
    const ends: ((letter: unknown) => void)[] = []
    return ['A', 'B', 'C'].map((name, from) => {
      const bus = new DocumentMessageBus({
        on: (_, listener) => {
          ends[from] = listener
          return () => {}
        },
        send: (_, letter) =>
          ends.forEach((receive, to) => {
            if (to !== from) void this.travel(`notices from ${from} to ${to}`).then(() => receive(letter))
          }),
      })
      return new Window(name, this, bus, this.#connectionOf(name))
    })
  }

  /** Its questions arrive in order, and their answers overtake each other. */
  #connectionOf(window: string): DbConnection {
    const ask = async (name: 'executeStatement', values: Parameters<DbConnection['executeStatement']>) => {
      await this.travel(`questions of ${window}`)
      try {
        return await connection[name](...values)
      } finally {
        this.#lookForOldValues()
        await this.travel()
      }
    }
    const isQuestion = (name: string | symbol) => /^execute|Statement$|^transaction$/.test(String(name))
    return new Proxy(connection, {
      get: (_, name) => (isQuestion(name) ? (...values: any) => ask(name as 'executeStatement', values) : Reflect.get(connection, name)),
    })
  }

  #lookForOldValues() {
    const present = new Map<string, unknown>()
    for (const kind of kinds) {
      const { tableName, columns } = tableOf(kind)
      for (const row of connection.db.prepare(`SELECT * FROM ${tableName}`).all() as any[]) {
        for (const column of ['id', ...Object.keys(kind.edits)]) {
          const owner = columns.memberId ? ` of member ${row.memberId}` : ''
          const key = `${column} of ${tableName} ${row[columns.id!.columnName]}${owner}`
          present.set(key, row[columns[column]!.columnName])
        }
      }
    }
    for (const key of new Set([...this.#past.keys(), ...present.keys()])) {
      const [past, value] = [this.#past.get(key) ?? [], present.get(key)]
      if (value === past.at(-1)) continue
      if (value !== undefined && past.includes(value)) this.faults.push(`${key} is ${value} again after ${past.at(-1)}`)
      this.#past.set(key, [...past, value])
    }
  }
}

interface Screen {
  kind: Kind
  title: string
  /** Who was signed in when it was opened. */
  person: Person | null
  entities(): readonly Model<any>[]
  isBalanced?: boolean
  /** Where it shows a single row. */
  entity?: Model<any>
}

class Window {
  readonly #members = observable({ current: null as Person | null }, undefined, { deep: false })
  readonly #db: AppDbContext
  readonly #screens: (Screen & { rows: unknown[][]; close(): void })[] = []

  constructor(
    private readonly name: string,
    private readonly history: History,
    bus: MessageBus,
    connection: DbConnection,
  ) {
    const changes = new EntityChangeManager(bus, (error) => history.faults.push(`${name}: ${error}`))
    this.#db = new AppDbContext(connection, this.#members, changes, {} as any, { selectedLanguage: Locale.English })
    this.#db.setIsManagedByScopedContainer()
    this.signIn(history.random.of(people))
  }

  get person() {
    return this.#members.current
  }

  signIn(person: Person | null) {
    this.history.events.push(`${this.name} signs ${person ? `in ${person.id}` : 'out'}`)
    // A new object each time, so that two sign-ins of one member can be told apart.
    runInAction(() => (this.#members.current = person && { ...person }))
  }

  act() {
    const { random } = this.history
    const choice = random.next()
    if (choice < 0.15) this.create()
    else if (choice < 0.3) this.#openList()
    else if (choice < 0.45) this.#openRow()
    else if (choice < 0.8) this.#edit()
    else if (choice < 0.9) this.#delete()
    else this.signIn(random.of([null, ...people]))
  }

  create() {
    const { history, person } = this
    if (!person) return
    const kind = history.random.of(kinds)
    const table = tableOf(kind)
    const ids = history.idsOf(kind, person)
    // Settings and favourites of two members have the same ids.
    const id = { Annotation: `${ids.length + 1} of ${person.id}`, MemberSetting: `${ids.length + 1}` }[table.tableName] ?? ids.length + 1
    ids.push(id)
    const value = history.newValue()
    const edits = Object.entries(kind.edits).map(([column, edit]) => [column, edit(value)])
    const values = { ...sampleRow(connection, table), ...Object.fromEntries(edits), id, memberId: person.id, locale: Locale.German }
    const row = Object.fromEntries(Object.keys(table.columns).map((column) => [column, values[column]]))
    this.#begin(`writes ${table.tableName} ${id} with ${value}`, () => kind.set(this.#db).save(row as any))
  }

  #openList() {
    const { history, person } = this
    const kind = history.random.of(kinds)
    const isBalanced = kind.balance !== undefined && history.random.chance(0.5)
    const title = `${isBalanced ? 'some' : 'all'} of ${tableOf(kind).tableName}`
    this.#begin(`opens ${title}`, async () => {
      const query = kind.set(this.#db).query()
      if (isBalanced) query.where((row) => row[kind.balance!]!.above(0))
      if (kind.include) query.include(kind.include)
      const list = await query.toObservableArray()
      this.#show({ kind, title, isBalanced, person, entities: () => list.get() })
    })
  }

  #openRow() {
    const { history, person } = this
    const kind = history.random.of(kinds)
    const ids = history.idsOf(kind, person ?? people[0]!)
    if (!ids.length) return
    const id = history.random.of(ids)
    const title = `${tableOf(kind).tableName} ${id}`
    this.#begin(`opens ${title}`, async () => {
      const query = kind.set(this.#db).where((row) => row.id!.is(id))
      if (kind.include) query.include(kind.include)
      const entity = await query.firstOrDefaultAsync()
      const isOurs = () => person === this.person
      if (entity && isOurs()) this.#show({ kind, title, entity, person, entities: () => (isOurs() ? [entity] : []) })
    })
  }

  #edit() {
    const { kind, entity } = this.#anyRow() ?? {}
    if (!kind || !entity) return
    const { tableName, columns } = tableOf(kind)
    const { history } = this
    const [column, edit] = history.random.of(Object.entries(kind.edits))
    const value = history.newValue()
    this.#begin(`edits ${tableName} ${entity.row.id}: ${column} ${value}`, async () => {
      entity.assign({ [column]: edit(value) })
      if (history.random.chance(0.3)) await history.travel()
      const wanted = toStored(columns[column]!, entity.read(column), tableName)
      const isSaved = await kind.set(this.#db).save(entity)
      if (isSaved && !history.hasSeen(wanted)) throw new Error('was never written')
    })
  }

  #delete() {
    const { kind, entity } = this.#anyRow() ?? {}
    if (kind && entity) this.#begin(`deletes ${tableOf(kind).tableName} ${entity.row.id}`, () => kind.set(this.#db).delete(entity))
  }

  /** To be called when nothing is on the way any more. */
  check() {
    for (const { kind, title, rows, isBalanced, entity, person } of this.#screens) {
      const all = connection.db.prepare(kind.sql).raw().all(this.person) as unknown[][]
      const wanted = all.filter(([id, balance]) => (entity ? id === entity.row.id : !isBalanced || (balance as number) > 0))
      // Who has a row open that is deleted, or was a former member's, may keep it as it was.
      if (entity && (!wanted.length || person !== this.person)) continue
      const [shown, stored] = [rows, wanted].map((rows) => rows.map((row) => JSON.stringify(row)).sort())
      const since = person === this.person ? '' : ' since another sign-in'
      if (`${shown}` !== `${stored}`) this.history.faults.push(`${this.name} shows ${title}${since} as ${shown} in place of ${stored}`)
      if (!entity) continue
      this.#begin(`asks for ${title}`, async () => {
        if ((await kind.set(this.#db).get(entity.row.id)) !== entity) throw new Error('has two objects')
      })
    }
  }

  close() {
    for (const { close } of this.#screens) close()
    this.#db.dispose()
  }

  #begin(what: string, work: () => Promise<unknown>) {
    this.history.begin(`${this.name} ${what}`, work)
  }

  #show(screen: Screen) {
    const shown = { ...screen, rows: [] as unknown[][], close: () => {} }
    shown.close = autorun(() => (shown.rows = screen.entities().map(screen.kind.shows)))
    this.#screens.push(shown)
  }

  #anyRow() {
    const rows = this.#screens.flatMap(({ kind, entities }) => entities().map((entity) => ({ kind, entity })))
    return rows.length ? this.history.random.of(rows) : undefined
  }
}

const tables = new AppDbContext(connection, { current: null }, new EntityChangeManager(new MessageBus(), () => {}), {} as any, {
  selectedLanguage: Locale.English,
})
const tableOf = (kind: Kind) => kind.set(tables).table
