import type { GroupWorkoutsClient, JoinedGroupWorkout } from '../api/endpoints/group-workouts'
import type { HttpError } from '../api/http/client'
import type { RequestSender } from '../api/request-sender'
import { describeErrorMessage } from '../core/logging/errors'
import type { TaggedLogger } from '../core/logging/tagged-logger'
import { translate } from '../members/locale/catalog'
import type { Member } from '../members/member'
import type { WorkoutDownloader } from '../sync/workout-downloader'
import { messages } from './messages'
import type { GroupPlayerBridge } from './player-bridge'
import type { GroupJoinResult, GroupRoomInfo, RoomConnectionResult } from './protocol'
import { RoomRefusal } from './room-service/protocol'

/** Joins and leaves rooms. */
export interface GroupRoomEntrance extends Pick<GroupPlayerBridge, 'dispose' | 'connectionErrorCodes' | 'checkSocketSuccess'> {
  joinGroupWorkout(info: GroupRoomInfo): Promise<RoomConnectionResult>
}

/** Creates group rides and joins them. Methods never reject: errors are returned as texts for the member. */
export class GroupWorkoutViewModel {
  #joins = 0

  constructor(
    private readonly endpoint: Pick<GroupWorkoutsClient, 'put' | 'post'>,
    private readonly room: GroupRoomEntrance,
    private readonly downloader: Pick<WorkoutDownloader, 'downloadWorkoutData'>,
    private readonly sender: RequestSender,
    private readonly members: { readonly current: Pick<Member, 'canDoGroupWorkout'> | null },
    private readonly log: Pick<TaggedLogger, 'log'>,
  ) {}

  /** Creates a group ride and returns its code, with which others can join. */
  async createGroupWorkout(workoutId: number): Promise<{ roomId: string; error?: undefined } | { roomId?: undefined; error: string }> {
    let failure: Partial<HttpError> | undefined
    let status: number | undefined
    let statusText: string | undefined
    try {
      const answer = await this.sender.send(() => this.endpoint.put(workoutId))
      if (answer.data?.id) return { roomId: answer.data.id }
      ;({ status, statusText } = answer)
    } catch (error) {
      failure = error as HttpError
      status = failure.status
      statusText = failure.response?.statusText
    }
    const problem = failure && describeErrorMessage(failure)
    this.log.log(`createGroupWorkout got undefined id. response:${status},${statusText} | error:${problem}`)
    return { error: textOf(status === 426 || status === 404 ? status : undefined) }
  }

  /** Joins the group ride with this code. If that fails, or if `isWanted` returns false by then, the member is in no group afterwards. */
  async joinGroupWorkout(code: string, isWanted = () => true): Promise<GroupJoinResult> {
    if (!this.members.current?.canDoGroupWorkout) return { type: 'error', message: translate(messages.tooYoung) }
    let joined: JoinedGroupWorkout
    try {
      joined = (await this.sender.send(() => this.endpoint.post(code))).data
    } catch (error) {
      this.log.log(`joinGroupWorkout error: ${describeErrorMessage(error)}`)
      return this.error((error as HttpError).status)
    }
    const { id, member: creator, roomId, workoutId } = joined
    return this.onRoomJoined({ id, creator, roomId, workoutId }, isWanted)
  }

  async onRoomJoined(info: GroupRoomInfo, isWanted = () => true): Promise<GroupJoinResult> {
    try {
      if (info.workoutId) await this.downloader.downloadWorkoutData(info.workoutId)
    } catch (error) {
      this.log.log(`The group's workout ${info.workoutId} could not be downloaded: ${describeErrorMessage(error)}`)
      return this.error()
    }
    if (!isWanted()) return this.error()
    const { room } = this
    const join = ++this.#joins
    const { successful, errorCode } = await room.joinGroupWorkout(info)
    // The member has joined another group ride meanwhile. The connection is used for that one, so don't close it here.
    if (join !== this.#joins) return this.error(errorCode)
    if (successful && isWanted()) return { type: 'success', data: info }
    room.dispose()
    if (errorCode === undefined || !room.connectionErrorCodes.includes(errorCode)) return this.error(errorCode)
    return this.error(errorCode, !room.checkSocketSuccess())
  }

  private error(code?: number, portError?: boolean): GroupJoinResult {
    return { type: 'error', message: textOf(code), code, ...(portError !== undefined && { portError }) }
  }
}

/** Text that explains an error to the member. The code is from the web service, or from the service that connects the group's riders. */
function textOf(code = 0): string {
  if (code === 404) return translate(messages.noSuchRoom)
  if (code === 426) return translate(messages.updateRequired)
  if (code === RoomRefusal.Full) return translate(messages.roomFull)
  return translate(code >= 500 && code <= 599 ? messages.serverError : messages.joinFailed)
}
