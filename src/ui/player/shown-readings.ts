import { makeObservable, observableRef, reaction, runInAction } from 'mobx'
import type { DeviceState } from '../../devices/model/active-device-subject'
import { PlayerStage } from '../../player/commands'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'

/**
 * Power, heart rate and cadence as the player shows them. Each sensor sends at its own pace, but the screen changes all figures together,
 * once a second, so that they are easy to read.
 */
export class ShownReadings {
  state: DeviceState

  constructor(private readonly player: Pick<WorkoutPlayerViewModel, 'deviceState' | 'stage' | 'tickToDisplay'>) {
    this.state = player.deviceState
    makeObservable(this, { state: observableRef })
  }

  /** Starts updating the readings. Returns a function that stops it. */
  follow = () =>
    reaction(
      () => (this.player.stage === PlayerStage.Running ? this.player.tickToDisplay : this.player.deviceState),
      () => runInAction(() => (this.state = this.player.deviceState)),
      { fireImmediately: true },
    )
}
