import { makeAutoObservable } from 'mobx'
import { observer } from 'mobx-react-lite'
import { simulatedDeviceRoles } from '../../devices/model/simulated/manager'
import type { MemberService } from '../../members/member-service'
import type { MockRideOptions } from '../../player/mock-ride'
import { Radio } from '../kit/fields/radio'
import { kitElement } from '../kit/kit-element'
import { Paragraph } from '../kit/text'
import { colorPalette } from '../kit/tokens'
import { useService } from '../shell/use-view-model'

/** Lets testers finish a workout at once with a simulated ride, to see the survey and the other screens after it. */
export class WorkoutCompleter {
  readonly radioOptions = [
    { label: 'Pass', multiplier: 1 },
    { label: 'Fail', multiplier: 0.75 },
    { label: 'Super Pass', multiplier: 1.25 },
  ] as const
  /** Factor by which the simulated rider's power differs from the workout's target. */
  multiplier = 1
  /** Options for a simulated ride. Null if the next ride is a real one. */
  shouldMockRide: MockRideOptions | null = null

  constructor(private readonly members: Pick<MemberService, 'roles'>) {
    makeAutoObservable<this, 'members'>(this, { members: false, radioOptions: false })
  }

  get canUseWorkoutCompleter(): boolean {
    return this.members.roles.any(simulatedDeviceRoles)
  }

  setMultiplier(multiplier: number) {
    this.multiplier = multiplier
  }

  /** Makes the next ride a simulated one. Call it before the workout is opened. Returns null if the member may not simulate rides. */
  generateMockRideOptions(): MockRideOptions | null {
    if (!this.canUseWorkoutCompleter) return null
    this.shouldMockRide = { multiplier: this.multiplier, pauseGapSeconds: 0 }
    return this.shouldMockRide
  }

  clearMockRideData() {
    this.shouldMockRide = null
  }
}

/** Radio buttons for how well the simulated rider follows the workout. */
export const AdminWorkoutCompleter = observer(() => {
  const completer = useService(WorkoutCompleter)
  return (
    <Frame>
      <Paragraph level="small" weight="semibold">
        Admin Workout Completer
      </Paragraph>
      {completer.radioOptions.map(({ label, multiplier }) => (
        <Radio
          key={label}
          label={label}
          isChecked={multiplier === completer.multiplier}
          onChange={() => completer.setMultiplier(multiplier)}
        />
      ))}
    </Frame>
  )
})

const Frame = kitElement('div')({ display: 'grid', gap: 12, padding: 16, border: `1px solid ${colorPalette.temp}` })
