import type { HttpClient } from '../http/client'
import { ApiEndpoint } from './sync-endpoint'

/** A member who is invited to a group workout. */
export interface GroupWorkoutInvitation {
  member: { id: number; username?: string; avatarUrl?: string | null }
  /** True for the member who created the group workout. */
  isCreator: boolean
  attending?: boolean
}

export class GroupWorkoutInvitationsClient extends ApiEndpoint {
  constructor(http: HttpClient) {
    super(http, 'v1/groupworkoutinvitations')
  }

  async getRoomInvitations(roomId: string): Promise<GroupWorkoutInvitation[]> {
    return (await this.http.get(`${this.path}?roomId=${encodeURIComponent(roomId)}`, { camelCase: true })).data
  }
}
