import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { MemberService } from '../../members/member-service'
import { DeviceSettingKey } from '../../members/setting-keys'
import type { CyclingProgressionLevelsHistoryService, ProgressionLevelChange } from './history'
import type { ProgressionLevelSnapshot } from './levels'

/** How a ride will probably change the member's levels: first in the training zone of its workout, then in all other zones. */
export type ProjectedProgressionChanges = [primary: ProgressionLevelChange, secondary: ProgressionLevelChange[]]

/**
 * Keeps the estimate of how a ride will change the member's levels, until the web service has computed the real change. It's stored on this
 * computer.
 */
export class PostWorkoutProgressionLevelChangeService {
  constructor(
    private readonly history: Pick<CyclingProgressionLevelsHistoryService, 'getProgressionChange' | 'getSecondaryProgressionChanges'>,
    private readonly members: Pick<MemberService, 'memberSettingService'>,
    private readonly log: TaggedLogger,
  ) {}

  buildCacheKey(rideId: string): string {
    return DeviceSettingKey.ProgressionLevelProjectionsPrefix + rideId
  }

  /**
   * Stores the estimate for a ride. A ride never lowers the level in its own training zone: if the estimate does, "no change" is stored
   * there.
   */
  async setProjectedProgressionChanges(
    rideId: string,
    changes: ProjectedProgressionChanges,
    initialLevels: readonly ProgressionLevelSnapshot[],
  ): Promise<void> {
    const [primary] = changes
    const before = initialLevels.find(({ id }) => id === primary.progressionId)?.progressionLevel
    if (before !== undefined && primary.toProgressionLevel && primary.toProgressionLevel < before) {
      this.log.logWithoutIndexing(
        `Primary progression change is less than primary initial progression level for Workout Record Id: ${rideId}: Setting cache progression level changes to zero.`,
      )
      changes[0] = { ...primary, toProgressionLevel: before }
    }
    this.log.logWithoutIndexing(`Setting cache progression level changes for Workout Record Id: ${rideId}.`)
    await this.members.memberSettingService.addOrUpdate(this.buildCacheKey(rideId), changes, { sync: false })
  }

  async deleteProjectedProgressionChanges(rideId: string): Promise<void> {
    if (!this.#projectionOf(rideId)) return
    const key = this.buildCacheKey(rideId)
    await this.members.memberSettingService.deleteByIdBatch([key])
    this.log.logWithoutIndexing(`Projected Progression Changes of ${key} deleted`)
  }

  async getPrimaryChange(rideId: string): Promise<ProgressionLevelChange | null> {
    if (!rideId) return null
    const change = await this.history.getProgressionChange(rideId)
    return this.#changeOrProjection(rideId, change, 0, 'Primary progressionChange')
  }

  async getSecondaryChanges(rideId: string): Promise<ProgressionLevelChange[] | null> {
    const changes = await this.history.getSecondaryProgressionChanges(rideId)
    return this.#changeOrProjection(rideId, changes, 1, 'Secondary progressionChanges')
  }

  /** Returns how the ride really changed the levels and deletes the estimate. While that isn't known, it returns the estimate. */
  async #changeOrProjection<At extends 0 | 1>(
    rideId: string,
    change: ProjectedProgressionChanges[At] | null,
    at: At,
    title: string,
  ): Promise<ProjectedProgressionChanges[At] | null> {
    if (change) {
      await this.deleteProjectedProgressionChanges(rideId)
      return change
    }
    const projection = this.#projectionOf(rideId)
    if (!projection) this.log.logWithoutIndexing(`${title} not found in MemberSettings or ProgressionLevelHistory`)
    return projection?.[at] ?? null
  }

  #projectionOf(rideId: string): ProjectedProgressionChanges | null {
    return this.members.memberSettingService.value(this.buildCacheKey(rideId))
  }
}
