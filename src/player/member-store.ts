import { makeAutoObservable } from 'mobx'
import type { FtpChangeSource } from '../domain/ftp'
import type { MemberRole } from '../enums/member'
import type { Member } from '../members/member'
import type { MemberService } from '../members/member-service'
import { MemberSettingKey, type PowerDisplayMode } from '../members/setting-keys'

/** Settings of the rider that apply to all their rides. */
export interface PlayerSettings {
  readonly isPedalToPlayEnabled: boolean
  readonly isWorkoutTextEnabled: boolean
  readonly isWorkoutTextSoundEnabled: boolean
  readonly isWorkoutIntervalSoundEnabled: boolean
  /** Volume from 0 to 1. */
  readonly audioVolume: number
  /** The shown power is the average over this many seconds. */
  readonly powerSmoothingPeriod: number
}

export type PlayerMembers = Pick<MemberService, 'current' | 'update' | 'updateFtp' | 'memberSettingService'>

/** What the workout player needs to know about the signed-in member, such as settings. */
export class PlayerMemberStore {
  constructor(private readonly members: PlayerMembers) {
    makeAutoObservable<this, 'members'>(this, { members: false })
  }

  get member(): Member | null {
    return this.members.current
  }

  get hideGroupWorkoutGuide(): boolean {
    return this.member?.memberSettings?.hideGroupWorkoutGuide ?? false
  }

  get canDoGroupWorkout(): boolean {
    return this.member?.canDoGroupWorkout ?? false
  }

  get hasAdminRole(): boolean {
    return this.member?.isAdmin ?? false
  }

  get isWorkoutTextHidden(): boolean {
    return this.member?.isWorkoutTextHidden ?? false
  }

  get useAiRpeComparison(): boolean {
    return this.members.memberSettingService.value(MemberSettingKey.isAiWorkoutCheckEnabled) ?? false
  }

  /** True if a workout becomes longer when the rider pedals on at its end. They then have more time to undo that. */
  get isPedalToExtendEnabled(): boolean {
    return this.members.memberSettingService.value(MemberSettingKey.PedalToExtendWorkout)
  }

  get isHeartRateShown(): boolean {
    return this.members.memberSettingService.value(MemberSettingKey.ShowHeartRateInPlayer)
  }

  get powerDisplayMode(): PowerDisplayMode {
    return this.members.memberSettingService.value(MemberSettingKey.PowerDisplayMode) as PowerDisplayMode
  }

  get weightKg(): number | undefined {
    return this.member?.weightKg
  }

  get settings(): PlayerSettings {
    const { member } = this
    return {
      isPedalToPlayEnabled: member?.isCadenceTriggeringPermitted ?? true,
      isWorkoutTextEnabled: !member?.isWorkoutTextHidden,
      isWorkoutTextSoundEnabled: !member?.isWorkoutTextSoundMuted,
      isWorkoutIntervalSoundEnabled: !member?.isSoundMuted,
      audioVolume: member?.intervalBeepVolume ?? 1,
      powerSmoothingPeriod: member?.powerSmoothingPeriod ?? 0,
    }
  }

  hasRole(role: MemberRole): boolean {
    return this.member?.hasRole(role) ?? false
  }

  setIsWorkoutTextHidden(isWorkoutTextHidden: boolean): Promise<void> {
    return this.members.update({ isWorkoutTextHidden })
  }

  setMemberFtp(ftp: number, source: FtpChangeSource): Promise<void> {
    return this.members.updateFtp(ftp, source)
  }
}
