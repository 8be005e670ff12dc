import { observer } from 'mobx-react-lite'
import { kitElement } from '../kit/kit-element'
import { Heading, oneLine, Paragraph } from '../kit/text'
import { colorPalette } from '../kit/tokens'
import { EndTime } from './end-time'
import { PlayerOptionsMenu } from './options-menu'
import { useWorkoutPlayer } from './provider'

/** Which workout this is, when it will be over, and the menu. */
export const WorkoutPlayerHeader = observer(() => {
  const { controller } = useWorkoutPlayer()
  const { isMinimal, isRampTest, workoutName } = controller
  return (
    <Bar id="maximize-window">
      <Name>
        {!isMinimal && (
          <Heading level={8} tag="h1" style={oneLine as object}>
            {workoutName}
          </Heading>
        )}
      </Name>
      {!isMinimal && !isRampTest && (
        <Paragraph level="small">
          <EndTime />
        </Paragraph>
      )}
      <PlayerOptionsMenu />
    </Bar>
  )
})

const Bar = kitElement('header')({ display: 'flex', alignItems: 'center', gap: 12, minWidth: 0, background: colorPalette.grey2 })

const Name = kitElement('div')({ flex: 1, minWidth: 0, paddingInlineStart: 12 })
