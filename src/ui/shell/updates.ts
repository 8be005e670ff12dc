import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import { type MessageBus, MessageBusWaitTimeoutError } from '../../core/bus/message-bus'
import { type Message, MessageType } from '../../core/bus/message-type'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { SystemInfoProvider } from '../../core/system-info'
import type { MemberSettingService } from '../../members/member-settings'
import { DeviceSettingKey } from '../../members/setting-keys'

/** Whether there's a new version of the application, as reported by the main process. All properties are observable. */
export class AppUpdateService {
  /** A new version has been found. It may still be downloading. */
  updateAvailable = false
  updateProgress: Message<typeof MessageType.UpdateProgress>['info'] | undefined
  /** The new version is downloaded. A restart installs it. */
  updateReady = false

  constructor(
    private readonly messageBus: MessageBus,
    private readonly settings: Pick<MemberSettingService, 'addOrUpdate'>,
    private readonly systemInfo: Pick<SystemInfoProvider, 'appVersion'>,
    private readonly log: TaggedLogger,
  ) {
    makeObservable(this, { updateAvailable: observable, updateProgress: observableRef, updateReady: observable })
  }

  /** Starts listening to the main process. Call it once. Never rejects; resolves to "timed out" if the main process hasn't answered. */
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
      // Asks whether a new version was already downloaded before this window opened.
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

  /** Restarts the application to install the new version, unless a ride is in progress. */
  restartAndUpdate = () => {
    // Stores the present version, so that the next one can tell the member what is new.
    this.settings
      .addOrUpdate(DeviceSettingKey.CurrentAppVersion, this.systemInfo.appVersion)
      .catch((error) => this.log.logWithIndexing("The running version can't be stored:", error))
    void this.messageBus.publish({ type: MessageType.RestartAndUpdate })
  }

  restart = () => void this.messageBus.publish({ type: MessageType.Restart })
}
