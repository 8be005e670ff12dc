import { makeObservable, observable, observableRef, runInAction } from 'mobx'
import { type MessageBus, MessageBusWaitTimeoutError } from '../../core/bus/message-bus'
import { type Message, MessageType } from '../../core/bus/message-type'
import { describeError } from '../../core/logging/errors'
import type { TaggedLogger } from '../../core/logging/tagged-logger'
import type { SystemInfoProvider } from '../../core/system-info'
import type { MemberSettingService } from '../../members/member-settings'
import { DeviceSettingKey } from '../../members/setting-keys'

/** What the main process tells of a new version, for screens to follow. */
export class AppUpdateService {
  /** One has been found, and may be downloading. */
  updateAvailable = false
  updateProgress: Message<typeof MessageType.UpdateProgress>['info'] | undefined
  /** A restart installs it. */
  updateReady = false

  constructor(
    private readonly messageBus: MessageBus,
    private readonly settings: Pick<MemberSettingService, 'addOrUpdate'>,
    private readonly systemInfo: Pick<SystemInfoProvider, 'appVersion'>,
    private readonly log: TaggedLogger,
  ) {
    makeObservable(this, { updateAvailable: observable, updateProgress: observableRef, updateReady: observable })
  }

  /** To be called once. Never fails; the answer is "timed out" when the main process gave none. */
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
      // It may have been downloaded before this window opened.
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

  /** At once, unless somebody rides. */
  restartAndUpdate = () => {
    // By it the next version knows what is new to this member.
    this.settings.addOrUpdate(DeviceSettingKey.CurrentAppVersion, this.systemInfo.appVersion).catch(console.error)
    void this.messageBus.publish({ type: MessageType.RestartAndUpdate })
  }

  restart = () => void this.messageBus.publish({ type: MessageType.Restart })
}
