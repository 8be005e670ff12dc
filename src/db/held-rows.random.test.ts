import { DateTime } from 'luxon'
import { autorun, observable, runInAction } from 'mobx'
import { expect, test } from 'vitest'
import { Random } from '../../tests/storm/random'
import { Locale } from '../enums/member'
import { EntityChangeManager } from './changes'
import { DbContext } from './context'
import { toStored } from './converters'
import { type Model, modelOf, type PlainModel } from './model'
import type { TableShape } from './shapes'
import { annotation } from './tables/annotations'
import { memberSetting } from './tables/member'
import {
  type MemberWorkoutRow,
  memberWorkout,
  type WorkoutFavoriteRow,
  workout,
  workoutFavorite,
  workoutTranslation,
} from './tables/workouts'
import { createTestDatabase, sampleRow } from './test-database'
import { RandomNetwork } from './test-network'

/**
 * Each test runs a random sequence of events, a history, that depends only on its number. This is the first number: `SEED=17 npx vitest run
 * src/db/held-rows.random.test.ts` begins with history 17.
 */
const firstSeed = Number(process.env.SEED ?? 1)
const histories = 200
const steps = 40

const connection = await createTestDatabase()
const people = [
  { id: 7, locale: Locale.English },
  { id: 8, locale: Locale.German },
]
type Person = (typeof people)[number]

class Workout extends modelOf(workout) {
  declare readonly memberWorkout?: PlainModel<MemberWorkoutRow> | null
  declare readonly favorite?: PlainModel<WorkoutFavoriteRow> | null
}

class Tables extends DbContext {
  readonly annotations = this.dataSet(annotation)
  readonly memberSettings = this.dataSet(memberSetting)
  readonly memberWorkouts = this.dataSet(memberWorkout)
  readonly favorites = this.dataSet(workoutFavorite)
  readonly translations = this.translationSet(workoutTranslation)
  readonly workouts = this.dataSet(workout, {
    entityClass: Workout,
    translations: workoutTranslation,
    navigation: {
      memberWorkout: { table: memberWorkout, type: 'INNER', pk: 'workoutId' },
      favorite: { table: workoutFavorite, type: 'LEFT' },
    },
  })
}

/** A database table whose rows the test creates, changes and deletes at random. */
interface Kind {
  table: TableShape
  /**
   * For each column that the test changes: makes a new value from a number. Each value is used only once, except in links to other rows, so
   * that an old value is recognised when it returns.
   */
  edits: { readonly [column: string]: (value: number) => unknown }
  /**
   * Returns the values of a row that a simulated screen shows. The query `sql` reads the same values from the database, to compare them.
   */
  shows(row: any): unknown[]
  sql: string
  /**
   * A column with a number. Some simulated lists contain only the rows in which it's positive. `shows` must return it right after the id.
   */
  balance?: string
  include?: string
}

const eitherSide = (value: number) => (value % 2 ? value : -value)
const inSeconds = (column: string) => `(${column} - 621355968000000000) / 10000000`
const workouts: Kind = {
  table: workout,
  edits: { tss: eitherSide, name: (value) => `Name ${value}`, goals: (value) => `Goals ${value}` },
  shows: ({ id, tss, name, goals, favorite }) => [id, tss, name, goals, favorite?.updated.toSeconds() ?? null],
  sql: `SELECT w.id, w.tss, w.name, COALESCE(t.goalDescription, w.goals), ${inSeconds('f.updated')} FROM Workout w
    LEFT JOIN Workout_Translation t ON t.workoutId = w.id AND t.locale = :locale
    LEFT JOIN WorkoutFavorite f ON f.workoutId = w.id AND f.memberId = :id`,
  balance: 'tss',
  include: 'favorite',
}
const favorites: Kind = {
  table: workoutFavorite,
  edits: { updated: (value) => DateTime.fromSeconds(value) },
  shows: ({ id, updated }) => [id, updated.toSeconds()],
  sql: `SELECT workoutId, ${inSeconds('updated')} FROM WorkoutFavorite WHERE memberId = :id`,
}
const texts: Kind = {
  table: workoutTranslation,
  edits: { goals: (value) => `Ziele ${value}` },
  shows: ({ id, goals }) => [id, goals],
  sql: 'SELECT workoutId, goalDescription FROM Workout_Translation WHERE locale = :locale',
}
const ownWorkouts: Kind = {
  ...workouts,
  include: 'memberWorkout',
  sql: `${workouts.sql} WHERE w.id IN (SELECT workoutId FROM MemberWorkout WHERE memberId = :id)`,
}
const links: Kind = {
  table: memberWorkout,
  edits: { workoutId: (value) => 1 + (value % 4) },
  shows: ({ id, workoutId }) => [id, workoutId],
  sql: 'SELECT id, workoutId FROM MemberWorkout WHERE memberId = :id',
}
const notes: Kind = {
  table: annotation,
  edits: { colorId: eitherSide, title: (value) => `Title ${value}` },
  shows: ({ id, colorId, title }) => [id, colorId, title],
  sql: 'SELECT id, colorId, title FROM Annotation WHERE memberId = :id',
  balance: 'colorId',
}
const settings: Kind = {
  table: memberSetting,
  edits: { value: (value) => value },
  shows: ({ id, value }) => [id, value],
  sql: `SELECT id, json_extract(value, '$') FROM MemberSetting WHERE memberId = :id`,
}
const subjects = [[workouts, favorites, texts], [ownWorkouts, links], [notes], [settings]]

test('Three windows show what the database contains, in whatever order they write, read and receive changes', async () => {
  for (let seed = firstSeed; seed < firstSeed + histories; seed++) {
    const { faults } = await History.run(seed, steps)
    // After a failure, find out how few steps of the random history are enough to cause it.
    for (let length = 1; faults.length && length < steps; length++) {
      const beginning = await History.run(seed, length)
      expect(beginning.faults, `SEED=${seed}\n${beginning.events.join('\n')}\n`).toEqual([])
    }
    expect(faults, `SEED=${seed}`).toEqual([])
  }
}, 300_000)

/** Remembers all values that each field of the database has had, in order; undefined while its row was deleted. */
class Past {
  readonly #values = new Map<string, unknown[]>()

  keys = () => this.#values.keys()
  has = (key: string, value: unknown) => !!this.#values.get(key)?.includes(value)
  last = (key: string) => this.#values.get(key)?.at(-1)
  clear = () => this.#values.clear()

  /** Adds the present value of a field. Returns an error text if it's an earlier value that has returned. */
  add(key: string, value: unknown): string | undefined {
    const values = this.#values.get(key) ?? []
    if (value === values.at(-1)) return undefined
    this.#values.set(key, [...values, value])
    const isBack = value !== undefined && !key.startsWith(links.table.tableName) && values.includes(value)
    return isBack ? `${key} is ${value} again after ${values.at(-1)}` : undefined
  }
}

class History {
  readonly events: string[] = []
  readonly faults: string[] = []
  readonly random: Random
  readonly network: RandomNetwork
  /** The tables that this random history changes. They are often related, so that several windows use the same rows. */
  readonly kinds: Kind[]
  readonly #unfinished = new Set<string>()
  readonly #ids = new Map<string, (string | number)[]>()
  readonly #stored = new Past()
  readonly #edits = new Map<string, Map<string, { value: unknown }>>()
  #changes: unknown
  #value = 0

  static async run(seed: number, length: number): Promise<History> {
    const history = new History(seed)
    await history.#run(length)
    return history
  }

  private constructor(seed: number) {
    this.random = new Random(seed)
    this.network = new RandomNetwork(this.random, connection, () => this.#lookForOldValues())
    this.kinds = this.random.chance(0.3) ? subjects.flat() : this.random.of(subjects)
  }

  async #run(length: number) {
    for (const { table } of subjects.flat()) connection.db.exec(`DELETE FROM ${table.tableName}`)
    const windows = ['A', 'B', 'C'].map((name) => new Window(name, this))
    for (let step = 0; step < length; step++) {
      const window = this.random.of(windows)
      if (step < 8) window.create()
      else window.act()
      for (let arrivals = this.random.below(8); arrivals > 0; arrivals--) await this.network.next()
    }
    for (const window of windows) if (!window.person) window.signIn(this.random.of(people))
    await this.network.settle()
    for (const window of windows) window.check()
    await this.network.settle()
    for (const window of windows) window.close()
    for (const [key, edits] of this.#edits) {
      const stored = this.#stored.last(key)
      const last = [...edits.values()].map(({ value }) => value)
      if (stored !== undefined && !last.includes(stored)) this.faults.push(`${key} is ${stored} after ${last}`)
    }
    for (const event of this.#unfinished) this.faults.push(`${event}: never ended`)
  }

  newValue() {
    return ++this.#value
  }

  /**
   * Returns all ids that the test has ever used in a table. The id of a deleted row is never used again. Settings and favourites of two
   * members may have the same id.
   */
  idsOf({ table: { tableName, memberKey } }: Kind, { id }: Person): (string | number)[] {
    const key = memberKey ? `${tableName} of ${id}` : tableName
    const ids = this.#ids.get(key) ?? []
    this.#ids.set(key, ids)
    return ids
  }

  /**
   * Records an edit of a field by a simulated window. At the end of the test, the field must contain the last edit of one of the windows.
   * The returned function answers true if this edit is in the database, or if the same window has edited the field again.
   */
  expect(window: string, { table, row }: Model<any>, column: string, value: unknown): () => boolean {
    const key = keyOf(table, row, column)
    const edit = { value: toStored(table.columns[column]!, value, table.tableName) }
    const edits = this.#edits.get(key) ?? new Map()
    this.#edits.set(key, edits.set(window, edit))
    return () => this.#stored.has(key, edit.value) || edits.get(window) !== edit
  }

  /** Starts asynchronous work without waiting for it. If it fails, the test fails at its end. */
  begin(what: string, work: () => Promise<unknown>) {
    const event = `${this.events.push(what)}. ${what}`
    this.#unfinished.add(event)
    void work()
      .catch((error) => this.faults.push(`${event}: ${error}`))
      .finally(() => this.#unfinished.delete(event))
  }

  #lookForOldValues() {
    const changes = connection.db.prepare('SELECT total_changes()').pluck().get()
    if (changes === this.#changes) return
    this.#changes = changes
    const present = new Map<string, unknown>()
    for (const { table, edits } of subjects.flat()) {
      for (const row of connection.db.prepare(`SELECT * FROM ${table.tableName}`).all() as any[]) {
        const stored = Object.fromEntries(table.columnsArray.map(({ propertyName, columnName }) => [propertyName, row[columnName]]))
        for (const column of ['id', ...Object.keys(edits)]) present.set(keyOf(table, stored, column), stored[column])
      }
    }
    for (const key of new Set([...this.#stored.keys(), ...present.keys()])) {
      const fault = this.#stored.add(key, present.get(key))
      if (fault) this.faults.push(fault)
    }
  }
}

const keyOf = ({ tableName, columns }: TableShape, row: any, column: string) =>
  `${tableName} ${row.id}${columns.memberId ? ` of ${row.memberId}` : ''}: ${column}`

interface Screen {
  kind: Kind
  title: string
  /** The member who was signed in when the screen was opened. */
  person: Person | null
  rows(): readonly Model<any>[]
  isBalanced?: boolean
  /** The row that the screen shows, if it shows a single one. */
  row?: Model<any>
}

class Window {
  readonly #members = observable({ current: null as Person | null }, undefined, { deep: false })
  readonly #db: Tables
  /** False in simulated windows that open only single rows. They process fewer notices of changed rows. */
  readonly #opensLists: boolean
  readonly #screens: (Screen & { shown: unknown[][]; past: Past; close(): void })[] = []

  constructor(
    private readonly name: string,
    private readonly history: History,
  ) {
    const { bus, connection } = history.network.addWindow()
    const changes = new EntityChangeManager(bus, (error) => history.faults.push(`${name}: ${error}`))
    this.#db = new Tables(connection, this.#members, changes)
    this.#db.setIsManagedByScopedContainer()
    this.#opensLists = history.random.chance(0.7)
    this.signIn(history.random.of(people))
  }

  get person() {
    return this.#members.current
  }

  signIn(person: Person | null) {
    this.history.events.push(`${this.name} signs ${person ? `in ${person.id}` : 'out'}`)
    for (const { past } of this.#screens) past.clear()
    // Use a new object for each sign-in, so that two sign-ins of the same member can be distinguished.
    runInAction(() => (this.#members.current = person && { ...person }))
  }

  act() {
    const { random } = this.history
    const choice = random.next()
    if (choice < 0.15) this.create()
    else if (choice < 0.3 && this.#opensLists) this.#openList()
    else if (choice < 0.45) this.#openRow()
    else if (choice < 0.8) for (let edits = 1 + random.below(3); edits > 0; edits--) this.#edit()
    else if (choice < 0.9) this.#delete()
    else this.signIn(random.of([null, ...people]))
  }

  create() {
    const { history, person } = this
    if (!person) return
    const kind = history.random.of(history.kinds)
    const { table, edits } = kind
    const ids = history.idsOf(kind, person)
    const id = [notes, settings].includes(kind) ? `${ids.length + 1}` : ids.length + 1
    ids.push(id)
    const value = history.newValue()
    const edited = Object.fromEntries(Object.entries(edits).map(([column, edit]) => [column, edit(value)]))
    const values: Record<string, unknown> = { ...sampleRow(connection, table), ...edited, id, memberId: person.id, locale: Locale.German }
    const row = Object.fromEntries(Object.keys(table.columns).map((column) => [column, values[column]]))
    this.#begin(`writes ${table.tableName} ${id} with ${value}`, () => this.#set(kind).save(row as any))
  }

  #openList() {
    const { history, person } = this
    const kind = history.random.of(history.kinds)
    const { table, balance, include } = kind
    const isBalanced = balance !== undefined && history.random.chance(0.5)
    const title = `${isBalanced ? 'some' : 'all'} of ${table.tableName}`
    // A list of the member's own workouts must load the whole table: otherwise, it would lack workouts that are linked to the member later.
    const isLoading = kind === ownWorkouts || history.random.chance(0.3)
    this.#begin(`${isLoading ? 'loads and ' : ''}opens ${title}`, async () => {
      if (isLoading) await this.#set(kind).load()
      const query = this.#set(kind).query()
      if (isBalanced) query.where((row) => row[balance]!.above(0))
      if (include) query.include(include)
      const list = await query.toObservableArray()
      this.#show({ kind, title, isBalanced, person, rows: () => list.get() })
    })
  }

  #openRow() {
    const { history, person } = this
    const kind = history.random.of(history.kinds)
    const ids = history.idsOf(kind, person ?? people[0]!)
    if (!ids.length) return
    const id = history.random.of(ids)
    const title = `${kind.table.tableName} ${id}`
    this.#begin(`opens ${title}`, async () => {
      const query = this.#set(kind).where((row) => row.id!.is(id))
      if (kind.include) query.include(kind.include)
      const row = await query.firstOrDefaultAsync()
      const isOurs = () => person === this.person
      this.#lookForOthers(kind, row ? [row] : [])
      if (row && isOurs()) this.#show({ kind, title, row, person, rows: () => (isOurs() ? [row] : []) })
    })
  }

  #edit() {
    const { kind, row } = this.#anyRow() ?? {}
    if (!kind || !row) return
    const { history } = this
    const [column, edit] = history.random.of(Object.entries(kind.edits))
    const value = history.newValue()
    this.#begin(`edits ${kind.table.tableName} ${row.row.id}: ${column} ${value}`, async () => {
      row.assign({ [column]: edit(value) })
      const isStored = history.expect(this.name, row, column, edit(value))
      for (let pause = history.random.below(4); pause > 1; pause--) await history.network.travel()
      const set = this.#set(kind)
      // Sometimes save with `saveBatch`: it uses a transaction, which starts later than other statements.
      if (history.random.chance(0.3)) await set.saveBatch([row])
      else if ((await set.save(row)) && !isStored()) throw new Error("isn't stored")
    })
  }

  #delete() {
    const { kind, row } = this.#anyRow() ?? {}
    if (kind && row) this.#begin(`deletes ${kind.table.tableName} ${row.row.id}`, () => this.#set(kind).delete(row))
  }

  /** Compares what every simulated screen shows with the database. Call it when all messages between the windows have arrived. */
  check() {
    for (const { kind, title, shown, isBalanced, row, person } of this.#screens) {
      const all = connection.db.prepare(kind.sql).raw().all(this.person) as unknown[][]
      const wanted = all.filter(([id, balance]) => (row ? id === row.row.id : !isBalanced || (balance as number) > 0))
      // Don't compare a single row that was deleted or belongs to a previous member: a screen may keep showing it.
      if (row && (!wanted.length || person !== this.person)) continue
      const [ours, theirs] = [shown, wanted].map((rows) => `${rows.map((row) => JSON.stringify(row)).sort()}`)
      const since = person === this.person ? '' : ' since another sign-in'
      if (ours !== theirs) this.history.faults.push(`${this.name} shows ${title}${since} as ${ours} in place of ${theirs}`)
      if (!row) continue
      this.#begin(`asks for ${title}`, async () => {
        if ((await this.#set(kind).get(row.row.id)) !== row) throw new Error('has two objects')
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

  #set({ table }: Kind) {
    return this.#db.set(table)!
  }

  #show(given: Screen) {
    const screen = { ...given, shown: [] as unknown[][], past: new Past(), close: () => {} }
    const { kind, title, past } = screen
    screen.close = autorun(() => {
      this.#lookForOthers(kind, screen.rows())
      screen.shown = screen.rows().map(kind.shows)
      // Only check the first two values that the screen shows: others may return, such as an English text whose translation is deleted.
      for (const [id, ...values] of screen.shown) {
        for (const at of [0, 1]) {
          const fault = past.add(`${kind.table.tableName} ${id}: ${at}`, values[at])
          if (fault) this.history.faults.push(`${this.name}, ${title}: ${fault}`)
        }
      }
    })
    this.#screens.push(screen)
  }

  #lookForOthers({ table }: Kind, rows: readonly Model<any>[]) {
    const isOthers = ({ row }: Model<any>) => row.memberId !== this.person!.id
    if (table.columns.memberId && this.person && rows.some(isOthers))
      this.history.faults.push(`${this.name} shows a former member's ${table.tableName}`)
  }

  #anyRow() {
    const rows = this.#screens.flatMap(({ kind, rows }) => rows().map((row) => ({ kind, row })))
    // Mostly choose one of the first rows, so that the windows often edit the same ones.
    return rows[Math.floor(rows.length * this.history.random.next() ** 3)]
  }
}
