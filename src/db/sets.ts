import { computed, type IComputedValue } from 'mobx'
import type { Id } from './changes'
import { type Condition, columnsOf, type Where } from './conditions'
import type { DbContext } from './context'
import { addNavigation, Entity, type EntityClass, entityOf } from './entity'
import { EntityCache } from './entity-cache'
import { EntityQuery, type Navigation, type Path } from './queries'
import type { Order } from './query-builder'
import { loadRelated, type NavigationEntry } from './related-rows'
import { type Keyed, Repository, type Unsaved } from './repository'
import type { TableShape } from './shapes'

export interface SetOptions<R extends Keyed, E extends Entity<R>> {
  entityClass?: EntityClass<R, E>
  /** Where the properties lead that the class declares for related rows. */
  navigation?: { readonly [P in Navigation<E>]: NavigationEntry }
  /** The table of its texts in other languages. */
  translations?: TableShape
  repository?: Repository<R>
}

/**
 * The rows of one table as a context sees them. In a managed context each row has a single object, which follows every
 * change that any process makes; elsewhere each query makes new objects.
 */
export class DbSet<R extends Keyed = any, E extends Entity<R> = any> {
  readonly repository: Repository<R>
  readonly navigationConfig: Readonly<Record<string, NavigationEntry>>
  readonly translationTable?: TableShape
  readonly #entityClass: EntityClass<R, E>
  #cache?: EntityCache<R, E>
  #isDisposed = false

  constructor(
    readonly table: TableShape<R>,
    readonly context: DbContext,
    { entityClass, navigation, translations, repository }: SetOptions<R, E> = {},
  ) {
    const { connection, entityChangeManager } = context
    this.repository = repository ?? new Repository(connection, table, entityChangeManager, () => this.memberId)
    this.navigationConfig = navigation ?? {}
    this.translationTable = translations
    this.#entityClass = entityClass ?? (entityOf(table) as EntityClass<R, any>)
    addNavigation(this.#entityClass, Object.keys(this.navigationConfig))
  }

  get memberId(): number | null {
    return this.context.memberService.current?.id ?? null
  }

  query() {
    return new EntityQuery<R, E>(this)
  }

  where(where: Where<R>) {
    return this.query().where(where)
  }

  include(...paths: Path<E>[]) {
    return this.query().include(...paths)
  }

  orderBy(...order: Order<R>[]) {
    return this.query().orderBy(...order)
  }

  select<P extends keyof R>(...columns: P[]) {
    return this.query().select(...columns)
  }

  toArrayAsync() {
    return this.query().toArrayAsync()
  }

  toObservableArray() {
    return this.query().toObservableArray()
  }

  toMap<K>(key: (entity: E) => K) {
    return this.query().toMap(key)
  }

  get(id: R['id']): Promise<E | undefined> {
    return this.where((row) => row.id.is(id)).firstOrDefaultAsync()
  }

  /** Empty again when the row is deleted. */
  async getObservable(id: R['id']): Promise<IComputedValue<E | undefined>> {
    const entity = await this.get(id)
    return computed(() => (this.cache ? this.getFromCache(id) : entity))
  }

  getFromCache(id: R['id']): E | undefined {
    return this.cache?.with('id', id)[0]
  }

  getAllFromCache(property: keyof R & string, value: unknown): readonly E[] {
    return this.cache?.with(property, value) ?? []
  }

  get entitiesSortedByUpdated(): E[] {
    const time = (entity: E) => Number(entity.read('updated'))
    return (this.cache?.all() ?? []).sort((a, b) => time(a) - time(b))
  }

  async save(entity: Unsaved<R> | E, source?: string, publish = true): Promise<boolean> {
    const record = recordOf<Unsaved<R>>(entity)
    const isSaved = await this.repository.save(record, source, publish)
    if (entity instanceof Entity) entity.persistChanges(record as R)
    return isSaved
  }

  async saveBatch(entities: readonly (Unsaved<R> | E)[], source?: string): Promise<void> {
    const records = entities.map((entity) => recordOf<Unsaved<R>>(entity))
    await this.repository.saveBatch(records, source)
    entities.forEach((entity, i) => entity instanceof Entity && entity.persistChanges(records[i] as R))
  }

  upsert(entity: Partial<R>, source?: string, publish = true) {
    return this.repository.upsert(entity, source, publish)
  }

  upsertBatch(entities: readonly Partial<R>[], source?: string, publish = true) {
    return this.repository.upsertBatch(entities, source, publish)
  }

  update(changes: Partial<R> & Pick<R, 'id'>, source?: string) {
    return this.repository.update(changes, source)
  }

  /** A new row also gets the default values of its columns. */
  async findOrCreate(constraints: Partial<R>, initialValues: Partial<R> = {}, source?: string): Promise<R> {
    const defaults = this.table.columnsArray
      .filter((column) => column.defaultValue !== undefined && !(column.propertyName in constraints))
      .map((column) => [column.propertyName, column.defaultValue])
    return this.repository.findOrCreate(constraints, { ...Object.fromEntries(defaults), ...initialValues }, source)
  }

  delete(entity: (Partial<R> & Pick<R, 'id'>) | E, source?: string) {
    return this.repository.delete(recordOf<Partial<R> & Pick<R, 'id'>>(entity), source)
  }

  deleteById(id: R['id'], source?: string) {
    return this.repository.deleteById(id, source)
  }

  deleteByIdBatch(ids: readonly R['id'][], source?: string) {
    return this.repository.deleteByIdBatch(ids, source)
  }

  publishEntitiesSaved(entities: readonly Partial<R>[], source?: string) {
    return this.repository.publishEntitiesSaved(entities, source)
  }

  dispose() {
    this.#isDisposed = true
    this.#cache?.dispose()
    this.#cache = undefined
  }

  // What follows is for queries, entities and other sets.

  /** In a managed context, from the first use on. */
  get cache(): EntityCache<R, E> | undefined {
    if (!this.#isDisposed && this.context.isManagedByScopedContainer()) this.#cache ??= new EntityCache(this)
    return this.#cache
  }

  newEntity(row: R): E {
    return new this.#entityClass(row, this)
  }

  async load(read: () => Promise<R[]>, paths: readonly string[]): Promise<E[]> {
    const { cache } = this
    const entities = cache ? await cache.take(read) : (await read()).map((row) => this.newEntity(row))
    for (const path of new Set([...(cache?.included ?? []), ...paths])) {
      const isNew = cache && !cache.included.has(path)
      cache?.included.add(path)
      await loadRelated(this, isNew ? cache.all() : entities, path.split('.'))
    }
    return entities
  }

  reload(ids: readonly Id[]): Promise<E[]> {
    return this.where((row) => row.id.oneOf(ids as NonNullable<R['id']>[])).toArrayAsync()
  }

  /** Whose rows the set holds. Those of most tables are everybody's. */
  get owner(): number | null {
    return null
  }

  /** What a row must be to belong to another set's row. */
  membership(): readonly Condition[] {
    return []
  }

  /** What every row of a query must be. */
  scope(): readonly Condition[] {
    return []
  }
}

/** The rows of the signed-in member. While nobody is signed in, queries find those of all members. */
export class MemberDbSet<R extends Keyed = any, E extends Entity<R> = any> extends DbSet<R, E> {
  override get owner() {
    return this.memberId
  }

  override membership() {
    return [columnsOf<any>(this.table).memberId!.is(this.memberId ?? -1)]
  }

  override scope() {
    return this.memberId === null ? [] : this.membership()
  }

  override async findOrCreate(constraints: Partial<R>, initialValues?: Partial<R>, source?: string): Promise<R> {
    const { memberId } = this
    if (memberId === null) throw new Error(`${this.table.tableName}.findOrCreate: no member to key the row by`)
    return super.findOrCreate({ ...constraints, memberId }, initialValues, source)
  }
}

const recordOf = <T extends object>(row: T | Entity<any>): T => (row instanceof Entity ? row.edited : row)
