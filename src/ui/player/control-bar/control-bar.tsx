import { observer } from 'mobx-react-lite'
import { use } from 'react'
import { translate } from '../../../members/locale/catalog'
import { Button } from '../../kit/buttons'
import { Icon } from '../../kit/icons/icon'
import { kitElement } from '../../kit/kit-element'
import { Paragraph } from '../../kit/text'
import { colorPalette } from '../../kit/tokens'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { EndTime } from '../end-time'
import { messages } from '../messages'
import { useWorkoutPlayer } from '../provider'
import { BarButton, Group } from './bar-parts'
import { DevicesButton } from './devices-button'
import { ExtendIntervalControl } from './extend-interval'
import { IntensityControl } from './intensity'
import { TrainerModeSelect } from './trainer-mode'

/** Bar at the window's lower edge with the controls of a ride, such as its intensity and the trainer's mode. */
export const PlayerControlBar = observer(() => {
  const { controller } = useWorkoutPlayer()
  const { lastActiveTrainer: trainer, isMinimal, isRampTest, isGroupWorkout } = controller
  return (
    <Bar>
      <Group id="workoutPlayIntensityControls">
        <IntensityControl />
        <DevicesButton />
        {trainer?.config && trainer.isConnected && <TrainerModeSelect config={trainer.config} />}
      </Group>
      {isMinimal && !isRampTest && (
        <Paragraph level="small">
          <EndTime />
        </Paragraph>
      )}
      <Group>
        <ExtendIntervalControl />
        {!isGroupWorkout && <MinimalModeToggle />}
        {isGroupWorkout && isRampTest && !controller.testResult && <EndTestButton />}
      </Group>
    </Bar>
  )
})

/** Button that ends a ramp test. In a group it ends only the rider's own test. */
const EndTestButton = observer(() => {
  const { controller } = useWorkoutPlayer()
  return (
    <Button disabled={!controller.tickToDisplay || controller.isSpectating} onClick={() => controller.pause()}>
      {translate(messages.endTest)}
    </Button>
  )
})

/** Button that shrinks the window to a strip at the lower edge of the screen, and restores it. */
const MinimalModeToggle = observer(() => {
  const { trackClick } = use(ScreenServicesContext)
  const { controller } = useWorkoutPlayer()
  const { isMinimal } = controller
  const toggle = () => {
    trackClick(isMinimal ? 'normal_mode' : 'minimal_mode')
    controller.toggleMinimalMode()
  }
  return (
    <BarButton
      isSquare
      variant="secondary"
      data-testid="toggleMinimalModeButton"
      aria-label={translate(isMinimal ? messages.normalMode : messages.minimalMode)}
      onClick={toggle}
    >
      <Icon>
        <path d="M2 6h44v36H2zM6 10v28h36V10z" fillRule="evenodd" />
        <path d={isMinimal ? 'M10 14h28v20H10z' : 'M10 28h28v6H10z'} />
      </Icon>
    </BarButton>
  )
})

const Bar = kitElement('div')({
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'space-between',
  gap: 8,
  minWidth: 0,
  background: colorPalette.grey2,
  touchAction: 'manipulation',
})
