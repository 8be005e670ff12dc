import type { Statement, StatementResult } from '../platform/machine'
import type { EntityChangeManager, Id } from './changes'
import type { DbConnection } from './connection'
import { ValueConverter } from './converters'
import { type MemberId, QueryBuilder, type Selection } from './query-builder'
import type { TableShape } from './shapes'

export type Keyed = { id: Id }

/** A record to be saved. It may lack its id, because the database can assign one. */
export type Unsaved<R extends Keyed> = Omit<R, 'id'> & Partial<Pick<R, 'id'>>

/**
 * Reads and writes the rows of a table as plain records, and sends every process a notice about changed rows. `source` identifies the
 * writer in these notices. In tables where several members may have a row with the same id, the member is taken from the argument, the
 * record or `memberScope`, in this order. Without a member, nothing is found or written.
 */
export class Repository<R extends Keyed> {
  readonly valueConverter: ValueConverter<R>
  readonly queryBuilder: QueryBuilder<R>
  private finds = new Map<string, Promise<R | null>>()

  constructor(
    readonly connection: DbConnection,
    readonly tableShape: TableShape<R>,
    private readonly entityChangeManager: EntityChangeManager,
    private readonly memberScope: () => MemberId | undefined = () => null,
  ) {
    this.valueConverter = new ValueConverter(tableShape)
    this.queryBuilder = new QueryBuilder(tableShape, this.valueConverter)
  }

  get entityName(): string {
    return this.tableShape.tableName
  }

  get isMemberKeyed(): boolean {
    return this.queryBuilder.memberKey !== undefined
  }

  /**
   * Returns an object that does the same inside a transaction, with the transaction's connection. It tells other processes about changes
   * after the commit. Subclasses must use `private` instead of `#`, because this copy has no `#` members.
   */
  on(connection: DbConnection): this {
    return Object.assign(Object.create(Object.getPrototypeOf(this)), this, { connection, finds: new Map() })
  }

  /** Returns the selected rows of the table: those of all members, unless the selection names one. */
  async all(selection: Selection<R> = {}): Promise<R[]> {
    const columns = this.queryBuilder.selectedColumns(selection).map((column) => column.propertyName)
    return this.read(this.queryBuilder.buildAllQuery(selection), columns)
  }

  /** Finds a row by its id. Simultaneous calls for the same row return the same record. */
  async find(id: R['id'], member?: MemberId): Promise<R | null> {
    const owner = this.memberFor(member)
    if (this.lacks(owner)) return null
    const key = this.isMemberKeyed ? `${owner}:${id}` : `${id}`
    const running = this.finds.get(key)
    if (running) return running
    const find = this.read(this.queryBuilder.buildFindQuery(id, owner)).then(([row]) => row ?? null)
    this.finds.set(key, find)
    return find.finally(() => this.finds.delete(key))
  }

  async get(ids: readonly R['id'][], member?: MemberId): Promise<R[]> {
    const owner = this.memberFor(member)
    return this.lacks(owner) ? [] : this.read(this.queryBuilder.buildGetQuery(ids, owner))
  }

  /** Writes all columns of a row, for the member in the record. A new record gets its id. */
  async save(entity: Unsaved<R>, source?: string, announce = true): Promise<boolean> {
    return this.write(entity as R, this.queryBuilder.buildSaveQuery(entity as R), source, announce)
  }

  /** Writes the columns of the record. Unlike with `save`, other columns of an existing row keep their values. */
  async upsert(entity: Partial<R>, source?: string, announce = true): Promise<boolean> {
    const owner = this.memberFor(null, entity)
    return !this.lacks(owner) && this.write(entity, this.queryBuilder.buildUpsertQuery(entity, owner), source, announce)
  }

  /**
   * Writes all records in one transaction. If that fails, the list is halved repeatedly to find the invalid records. All others are
   * written, and then the error is thrown.
   */
  async saveBatch(entities: readonly Unsaved<R>[], source?: string): Promise<void> {
    await this.writeBatch('save', entities as readonly R[], (entity) => this.queryBuilder.buildSaveQuery(entity), source, true)
  }

  async upsertBatch(entities: readonly Partial<R>[], source?: string, announce = true): Promise<void> {
    const owned = entities.filter((entity) => !this.lacks(this.memberFor(null, entity)))
    const build = (entity: Partial<R>) => this.queryBuilder.buildUpsertQuery(entity, this.memberFor(null, entity))
    await this.writeBatch('upsert', owned, build, source, announce)
  }

  /** Changes only the given columns of an existing row. */
  async update(
    changes: Partial<R> & Pick<R, 'id'>,
    source?: string,
    announce = true,
    times?: readonly (keyof R & string)[],
  ): Promise<boolean> {
    const { id, ...others } = changes
    if (!(await this.executeUpdateByKey(others as Partial<R>, id, this.memberFor(null, changes), times))) return false
    if (announce) await this.publishEntitiesSaved([changes], source)
    return true
  }

  /**
   * Saves a member's edit of a row. The columns named in `times` get a time that is at least a second later than the row's latest, even if
   * the computer's clock is behind. Otherwise a sync, which compares whole seconds, would treat the edit as the older state.
   */
  async edit(changes: Partial<R> & Pick<R, 'id'>, times: readonly (keyof R & string)[]): Promise<boolean> {
    return this.update(changes, undefined, true, times)
  }

  /**
   * Changes the given columns of many rows. After a failure, all valid changes are still written, as by `saveBatch`. Returns false when one
   * of the rows doesn't exist.
   */
  updateBatch(entities: readonly (Partial<R> & Pick<R, 'id'>)[], source?: string): Promise<boolean> {
    const build = ({ id, ...others }: Partial<R> & Pick<R, 'id'>) =>
      this.queryBuilder.buildUpdateByKeyStatement(others as Partial<R>, id, this.memberFor(null, others as Partial<R>))
    return this.writeBatch('update', entities, build, source, true)
  }

  /** Changes a row without telling other processes about it. */
  async executeUpdateByKey(changes: Partial<R>, id: R['id'], member: MemberId, times?: readonly (keyof R & string)[]): Promise<boolean> {
    if (this.lacks(member)) return false
    const { rowsAffected } = await this.run(this.queryBuilder.buildUpdateByKeyStatement(changes, id, member, times))
    return this.wasMutationSuccessful(rowsAffected)
  }

  /** Returns the row with the values of `criteria`. If there is none, creates it with these and the initial values. */
  async findOrCreate(criteria: Partial<R>, initialValues: Partial<R> = {}, source?: string): Promise<R> {
    const { memberKey } = this.tableShape
    const owner = this.memberFor(null, criteria)
    if (this.lacks(owner)) throw new Error(`${this.entityName}.findOrCreate: no member to key the row by`)
    const sought = memberKey ? { ...criteria, [memberKey]: owner } : criteria
    const { rowsAffected } = await this.run(this.queryBuilder.buildFindOrCreate(sought, initialValues))
    const [row] = await this.all({ filter: sought, limit: { limit: 1, offset: 0 } })
    if (!row) throw new Error('findOrCreate failed to actually create something.')
    if (rowsAffected) await this.publishEntitiesSaved([row], source)
    return row
  }

  delete(entity: Partial<R> & Pick<R, 'id'>, source?: string): Promise<boolean> {
    return this.deleteById(entity.id, source, this.memberFor(null, entity))
  }

  async deleteById(id: R['id'], source?: string, member?: MemberId): Promise<boolean> {
    const owner = this.memberFor(member)
    return !this.lacks(owner) && this.deleteBy(this.queryBuilder.buildDeleteByIdQuery(id, owner), id, source)
  }

  /** Deletes the rows with these ids. Returns all these ids, whether or not their rows existed. */
  async deleteByIdBatch(ids: readonly R['id'][], source?: string, member?: MemberId): Promise<readonly R['id'][]> {
    const owner = this.memberFor(member)
    if (this.lacks(owner)) return ids
    const { sql, values } = this.queryBuilder.buildDeleteByBatchIdQuery(ids, owner)
    const deleted = (await this.connection.repositoryReadStatement(sql, values)).flat() as Id[]
    await this.publishEntitiesDeleted([...new Set(deleted)], source)
    return ids
  }

  publishEntitiesSaved(entities: readonly Partial<R>[], source?: string): Promise<void> {
    return this.connection.whenCommitted(() =>
      this.entityChangeManager.publishEntitiesSaved(this.entityName, entities as readonly Keyed[], source),
    )
  }

  publishEntitiesDeleted(ids: readonly Id[], source?: string): Promise<void> {
    return this.connection.whenCommitted(() => this.entityChangeManager.publishEntitiesDeleted(this.entityName, ids, source))
  }

  isPartialEntity(entity: object): boolean {
    return this.tableShape.columnsArray.some((column) => !(column.propertyName in entity))
  }

  memberFor(member?: MemberId, entity?: Partial<R>): MemberId {
    const { memberKey } = this.tableShape
    return member ?? (memberKey && (entity?.[memberKey] as MemberId | undefined)) ?? this.memberScope() ?? null
  }

  wasMutationSuccessful(rowsAffected: number): boolean {
    return rowsAffected === 1
  }

  /** Deletes a row with the SQL statement of a subclass, and tells other processes the row's `id`. */
  protected async deleteBy(statement: Statement, id: R['id'], source?: string): Promise<boolean> {
    const { rowsAffected } = await this.run(statement)
    if (!this.wasMutationSuccessful(rowsAffected)) return false
    await this.publishEntitiesDeleted([id], source)
    return true
  }

  private lacks(member: MemberId) {
    return this.isMemberKeyed && member === null
  }

  protected async read({ sql, values }: Statement, columns?: string[]): Promise<R[]> {
    return this.valueConverter.toEntities(await this.connection.repositoryReadStatement(sql, values), columns)
  }

  private run({ sql, values }: Statement): Promise<StatementResult> {
    return this.connection.executeStatement(sql, values)
  }

  private async write(entity: Partial<R>, statement: Statement, source: string | undefined, announce: boolean): Promise<boolean> {
    if (!this.hasWritten(entity, await this.run(statement))) return false
    if (announce) await this.publishEntitiesSaved([entity], source)
    return true
  }

  private hasWritten(entity: Partial<R>, { insertId, rowsAffected }: StatementResult): boolean {
    const isWritten = this.wasMutationSuccessful(rowsAffected)
    if (isWritten) entity.id ??= insertId
    return isWritten
  }

  private async writeBatch<E extends Partial<R>>(
    verb: 'save' | 'update' | 'upsert',
    entities: readonly E[],
    build: (entity: E) => Statement,
    source: string | undefined,
    announce: boolean,
  ): Promise<boolean> {
    const written: E[] = []
    const failures: unknown[] = []
    const chunks = entities.length ? [entities] : []
    for (let chunk = chunks.pop(); chunk; chunk = chunks.pop()) {
      try {
        const results = await this.runTogether(chunk.map(build))
        for (const [i, entity] of chunk.entries()) if (this.hasWritten(entity, results[i]!)) written.push(entity)
      } catch (error) {
        // Try again with half of the records only if this method has its own transaction, which undoes everything written before the
        // invalid record.
        const canRetry = !this.connection.isTransaction && !isAboutTheFile(error)
        const half = Math.floor(chunk.length / 2)
        if (half && canRetry) chunks.push(chunk.slice(0, half), chunk.slice(half))
        else failures.push(error)
        if (!canRetry) break
      }
    }
    if (announce) await this.publishEntitiesSaved(written, source)
    if (failures.length > 1) {
      throw new Error(`Failed to ${verb} batch of ${entities.length} entities. ${failures.length} errors occurred.`, { cause: failures })
    }
    if (failures.length) throw failures[0]
    return written.length === entities.length
  }

  private runTogether(statements: Statement[]): Promise<StatementResult[]> {
    if (this.connection.isTransaction) return this.connection.executeStatements(statements)
    return this.connection.transaction((transaction) => transaction.executeStatements(statements))
  }
}

/**
 * Returns true if the error concerns the whole database file. Then writing fewer records at once would fail, too, each time after a long
 * wait.
 */
const isAboutTheFile = (error: any) => /^SQLITE_(BUSY|FULL|IOERR|READONLY|CORRUPT)/.test(error?.code)
