import { makeObservable, observableRef, reaction, runInAction } from 'mobx'
import type { DeviceState } from '../../devices/model/active-device-subject'
import { PlayerStage } from '../../player/commands'
import type { WorkoutPlayerViewModel } from '../../player/view-model/workout-player-view-model'

/**
 * What the sensors measure, as the screen shows it. Each sensor sends when it likes. While the ride runs, all figures change
 * together with its second, so that a glance finds them at rest.
 */
export class ShownReadings {
  state: DeviceState

  constructor(private readonly player: Pick<WorkoutPlayerViewModel, 'deviceState' | 'stage' | 'tickToDisplay'>) {
    this.state = player.deviceState
    makeObservable(this, { state: observableRef })
  }

  /** Answers a function that ends this. */
  follow = () =>
    reaction(
      () => (this.player.stage === PlayerStage.Running ? this.player.tickToDisplay : this.player.deviceState),
      () => runInAction(() => (this.state = this.player.deviceState)),
      { fireImmediately: true },
    )
}
