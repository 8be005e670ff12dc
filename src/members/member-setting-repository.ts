import { DateTime } from 'luxon'
import { DefaultLogger } from '../core/logging/default-logger'
import type { Filter } from '../db/query-builder'
import { repositoryOf } from '../db/repositories'
import { type MemberSettingRow, memberSetting } from '../db/tables/member'
import type { Statement } from '../platform/machine'
import { DeviceSettingKey } from './setting-keys'

/** Lets the writer of a setting change their mind until the last moment. */
export interface CommitGuard {
  canCommit(): boolean
  /** The write has taken effect. When this fails, it's taken back. */
  onCommitted(): void
}

const overtaken = new Error('Conditional member setting no longer current')

/** The settings of every member who has signed in on this computer. */
export class MemberSettingRepository extends repositoryOf(memberSetting) {
  /** Writes the setting unless the member has a value for it, and answers whether it did. Of several writers one gets through. */
  async addOrUpdateIfUnset(setting: MemberSettingRow, guard?: CommitGuard): Promise<boolean> {
    const isWritten = guard ? await this.insertGuarded(setting, guard) : (await this.insertIfUnset(setting)) !== undefined
    if (isWritten) await this.publishEntitiesSaved([setting])
    return isWritten
  }

  /**
   * The member needn't be offered this ride any more. Answers the changed setting, or null when it names another ride. For a
   * ride that is stored in a transaction: `settings.on(transaction).clearCrashedRide(…)`.
   */
  clearCrashedRide(rideId: string, memberId: number): Promise<MemberSettingRow | null> {
    return this.clearMarker({ value: rideId, memberId })
  }

  /** The same for an offer of this time whose ride has meanwhile been stored and uploaded whole. */
  retireUploadedCrashedRide(rideId: string, memberId: number, updated: DateTime): Promise<MemberSettingRow | null> {
    return this.clearMarker(
      { value: rideId, memberId, updated },
      {
        sql: 'AND EXISTS (SELECT 1 FROM WorkoutRecord WHERE id = ? AND memberId = ? AND isStable = 1 AND isSynchronized = 1)',
        values: [rideId, memberId],
      },
    )
  }

  private async clearMarker(where: Filter<MemberSettingRow> & { memberId: number }, condition: Statement = { sql: '' }) {
    const id = DeviceSettingKey.CrashedRideId
    const change = { value: null, updated: DateTime.utc(), isSynchronized: false }
    const { sql, values } = this.queryBuilder.buildUpdateStatement(change, { ...where, id })
    const all = [...values, ...(condition.values ?? [])]
    const { rowsAffected } = await this.connection.executeStatement(`${sql} ${condition.sql}`, all)
    if (rowsAffected !== 1) return null
    const cleared = { ...change, id, memberId: where.memberId }
    await this.publishEntitiesSaved([cleared])
    return cleared
  }

  /** Answers the new row's number in the file. */
  private async insertIfUnset(setting: MemberSettingRow, connection = this.connection): Promise<number | undefined> {
    const stored = (property: keyof MemberSettingRow) => this.valueConverter.convertToSqlColumnValue(setting[property], property)
    const id = stored('id')
    const memberId = stored('memberId')
    const { insertId, rowsAffected } = await connection.executeStatement(
      `INSERT OR REPLACE INTO MemberSetting (id, memberId, value, updated, isSynchronized) SELECT ?, ?, ?, ?, 0
       WHERE NOT EXISTS (SELECT 1 FROM MemberSetting WHERE id = ? AND memberId = ? AND value <> 'null')`,
      [id, memberId, stored('value'), stored('updated'), id, memberId],
    )
    return rowsAffected === 1 ? insertId : undefined
  }

  private async insertGuarded(setting: MemberSettingRow, guard: CommitGuard): Promise<boolean> {
    if (!guard.canCommit()) return false
    let row: number | undefined
    const beforeCommit = () => {
      if (row !== undefined && !guard.canCommit()) throw overtaken
    }
    try {
      await this.connection.transaction(async (transaction) => void (row = await this.insertIfUnset(setting, transaction)), {
        beforeCommit,
      })
    } catch (error) {
      if (error === overtaken) return false
      throw error
    }
    if (row === undefined) return false
    let isKept = false
    try {
      // The commit took its time.
      if (guard.canCommit()) {
        guard.onCommitted()
        isKept = true
      }
      return isKept
    } finally {
      if (!isKept) await this.takeBack(row, setting)
    }
  }

  /** Somebody else's later value stays. */
  private async takeBack(row: number, { id, memberId, value, updated }: MemberSettingRow) {
    const { sql, values } = this.queryBuilder.toWhereClause({ id, memberId, value, updated })
    await this.connection.executeStatement(`DELETE FROM MemberSetting ${sql} AND rowid = ?`, [...values, row])
  }

  /** One that can't be read doesn't take the others along. */
  protected override async read(query: Statement, columns?: string[]): Promise<MemberSettingRow[]> {
    try {
      return await super.read(query, columns)
    } catch (error) {
      const dropped = await this.connection.repositoryReadStatement('DELETE FROM MemberSetting WHERE NOT json_valid(value) RETURNING id')
      if (dropped.length === 0) throw error
      new DefaultLogger('MemberSettingRepository').log(`Settings could not be read and are unset now: ${dropped.join(', ')}`)
      return super.read(query, columns)
    }
  }
}
