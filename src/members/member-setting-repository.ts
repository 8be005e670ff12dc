import { DateTime } from 'luxon'
import { DefaultLogger } from '../core/logging/default-logger'
import type { Filter } from '../db/query-builder'
import { repositoryOf } from '../db/repositories'
import { type MemberSettingRow, memberSetting } from '../db/tables/member'
import type { Statement } from '../platform/machine'
import { DeviceSettingKey } from './setting-keys'

/** Lets code that has asked to write a setting cancel the write until the last moment. */
export interface CommitGuard {
  canCommit(): boolean
  /** Called after the setting has been written. If it throws, the write is undone. */
  onCommitted(): void
}

const overtaken = new Error('Conditional member setting no longer current')

/** Reads and writes the settings of every member who has signed in on this computer. */
export class MemberSettingRepository extends repositoryOf(memberSetting) {
  /**
   * Writes the setting unless the member already has a value for it. Returns whether it was written. When several callers write at once,
   * only one succeeds.
   */
  async addOrUpdateIfUnset(setting: MemberSettingRow, guard?: CommitGuard): Promise<boolean> {
    const isWritten = guard ? await this.insertGuarded(setting, guard) : (await this.insertIfUnset(setting)) !== undefined
    if (isWritten) await this.publishEntitiesSaved([setting])
    return isWritten
  }

  /**
   * After a crash, the application offers to finish the interrupted ride. This removes the offer for the ride `rideId`. Returns the changed
   * setting, or null when the offer is for another ride. To call it in the transaction that stores the ride, use
   * `settings.on(transaction).clearCrashedRide(…)`.
   */
  clearCrashedRide(rideId: string, memberId: number): Promise<MemberSettingRow | null> {
    return this.clearMarker({ value: rideId, memberId })
  }

  /**
   * After a crash, the application offers to finish the interrupted ride. This removes the offer that was made at the time `updated`, if
   * the ride has been stored and uploaded completely since.
   */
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

  /** Writes the setting if the member has no value for it yet. Returns its SQLite rowid, or undefined when there is a value. */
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
      // Ask `canCommit` again, because the commit may have taken a while.
      if (guard.canCommit()) {
        guard.onCommitted()
        isKept = true
      }
      return isKept
    } finally {
      if (!isKept) await this.takeBack(row, setting)
    }
  }

  /** Deletes a setting that was just written, unless other code has changed its value since. */
  private async takeBack(row: number, { id, memberId, value, updated }: MemberSettingRow) {
    const { sql, values } = this.queryBuilder.toWhereClause({ id, memberId, value, updated })
    await this.connection.executeStatement(`DELETE FROM MemberSetting ${sql} AND rowid = ?`, [...values, row])
  }

  /** Reads settings. One whose value isn't valid JSON is deleted, so that the others can still be read. */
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
