import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import { type MessageBus, MessageBusWaitTimeoutError } from '../../core/bus/message-bus'
import { type Message, MessageType } from '../../core/bus/message-type'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { SystemInfoProvider } from '../../core/system-info'
import type { MemberSettingService } from '../../members/member-settings'
import { DeviceSettingKey } from '../../members/setting-keys'

/** Observable state of updates, as reported by the main process. */
export class AppUpdateService {
  /** An update has been found and may still be downloading. */
  updateAvailable = false
  updateProgress: Message<typeof MessageType.UpdateProgress>['info'] | undefined
  /** The update is downloaded. A restart installs it. */
  updateReady = false

  constructor(
    private readonly messageBus: MessageBus,
    private readonly settings: Pick<MemberSettingService, 'addOrUpdate'>,
    private readonly systemInfo: Pick<SystemInfoProvider, 'appVersion'>,
    private readonly log: TaggedLogger,
  ) {
    makeObservable(this, { updateAvailable: observable, updateProgress: observableRef, updateReady: observable })
  }

  /** Call it once. Never rejects; resolves to "timed out" if the main process hasn't answered. */
  async initAsync(): Promise<'timed out' | undefined> {
    const { messageBus } = this
    messageBus.subscribe(MessageType.UpdateAvailable, () => runInAction(() => (this.updateAvailable = true)))
    messageBus.subscribe(MessageType.UpdateProgress, ({ info }) =>
      runInAction(() => {
        this.updateAvailable = true
        this.updateProgress = info
      }),
    )
    messageBus.subscribe(MessageType.UpdateReady, ({ isReady }) => this.setUpdateReady(isReady))
    try {
      // Asks for an update that was downloaded before this window opened.
      const wait = { debugName: 'AppUpdateService constructor' }
      this.setUpdateReady((await messageBus.publish({ type: MessageType.IsUpdateReady }, { wait })).isReady)
    } catch (error) {
      this.setUpdateReady(false)
      if (error instanceof MessageBusWaitTimeoutError) {
        this.log.logWithoutIndexing('IsUpdateReadyMessage publish timed out.')
        return 'timed out'
      }
      this.log.logWithIndexing('IsUpdateReadyMessage publish failed.', describeError(error))
    }
  }

  setUpdateReady(isReady: boolean) {
    runInAction(() => (this.updateReady = isReady))
  }

  /** Installs the update at once, unless a ride is in progress. */
  restartAndUpdate = () => {
    // Stores the running version, from which the next one can tell what is new to the member.
    this.settings
      .addOrUpdate(DeviceSettingKey.CurrentAppVersion, this.systemInfo.appVersion)
      .catch((error) => this.log.logWithIndexing("The running version can't be stored:", error))
    void this.messageBus.publish({ type: MessageType.RestartAndUpdate })
  }

  restart = () => void this.messageBus.publish({ type: MessageType.Restart })
}
