import { observable, runInAction } from 'mobx'
import { TestClock } from '../core/clock'
import { GroupPlayerBridge, type GroupShareSettings } from './player-bridge'
import type { GroupMessage } from './protocol'

/** For tests: a connection to a group that records its messages instead of sending them. */
export class TestBridge extends GroupPlayerBridge {
  settings: GroupShareSettings = { ftp: 300, powerInPercentFtp: false, shareCadence: false, shareHeartRate: true, shareLiveFtp: true }
  readonly raised: GroupMessage[] = []
  readonly commands: unknown[] = []
  readonly #isHost = observable.box(false)
  others = 1
  cutOff = false
  readonly #unsent: (() => void)[] = []

  constructor(readonly time = new TestClock()) {
    super(time)
  }

  override get isMaster() {
    return this.#isHost.get()
  }

  setHost(isHost: boolean) {
    runInAction(() => this.#isHost.set(isHost))
  }

  override get isCutOff() {
    return this.cutOff
  }

  override get riders() {
    return this.others
  }

  raise(message: GroupMessage, _targets?: readonly number[], afterSend?: () => void) {
    this.raised.push(message)
    if (afterSend) this.#unsent.push(afterSend)
  }

  handleHostMute(command: unknown) {
    this.commands.push(command)
  }

  handleAthleteRemoved(command: unknown) {
    this.commands.push(command)
  }

  /** Acts as if the recorded messages had been sent to the group. */
  send() {
    for (const sent of this.#unsent.splice(0)) sent()
  }

  raisedValues(code: GroupMessage['code']) {
    return this.raised.splice(0).flatMap((message) => (message.code === code ? [message.value] : []))
  }
}
