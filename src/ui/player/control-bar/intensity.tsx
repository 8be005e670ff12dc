import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, type MouseEvent, use, useEffect, useRef, useState } from 'react'
import { translate } from '../../../members/locale/catalog'
import { NumberBox } from '../../kit/fields/number-box'
import { ArrowDownIcon } from '../../kit/icons/icons'
import { InlineElementText } from '../../kit/inline-element-text'
import { kitElement } from '../../kit/kit-element'
import { Paragraph } from '../../kit/text'
import { Tooltip } from '../../kit/tooltip'
import { ScreenServicesContext } from '../../kit/window-frame/screen-services'
import { intensityStep } from '../intensity-step'
import { messages } from '../messages'
import { useWorkoutPlayer } from '../provider'

/** Milliseconds without a key before a typed intensity is applied: 9 may be the beginning of 90. */
const typingPause = 1000

/** Field and buttons for the intensity in percent, which make the whole workout easier or harder. Ramp tests have none. */
export const IntensityControl = observer(() => {
  const { trackClick } = use(ScreenServicesContext)
  const { controller } = useWorkoutPlayer()
  const { intensity, isRampTest } = controller
  const [typed, type] = useState<string>()
  const applying = useRef<number>(undefined)
  useEffect(() => () => clearTimeout(applying.current), [])
  const apply = (text = typed) => {
    clearTimeout(applying.current)
    type(undefined)
    const wanted = Number.parseInt(text ?? '', 10)
    if (wanted > 0 && wanted !== controller.intensity) controller.intensityChange(wanted - controller.intensity)
  }
  return (
    <Tooltip
      isDisabled={isRampTest}
      isTouchDisabled
      isToggleInteractive
      style={{ alignSelf: 'stretch' }}
      toggleElement={
        <Box
          title={translate(messages.intensity)}
          value={intensity}
          text={typed}
          min={1}
          max={999}
          unit={'%'}
          isDisabled={isRampTest}
          id={'intensityValue'}
          minusId={'intensityLeftButton'}
          plusId={'intensityRightButton'}
          onStep={(direction, count) => {
            if (count === 1) trackClick('modify_intensity')
            controller.intensityChange(direction * intensityStep(count, controller.intensity))
          }}
          onType={(text) => {
            type(text)
            clearTimeout(applying.current)
            applying.current = window.setTimeout(() => apply(text), typingPause)
          }}
          // A click selects the whole number, as Tab does, so that typing replaces it. Otherwise 90 typed beside 100 would become 10090.
          onClick={({ currentTarget }: MouseEvent<HTMLInputElement>) => currentTarget.select()}
          onBlur={() => apply()}
          onKeyDown={(event: KeyboardEvent<HTMLInputElement>) => {
            // Removes the focus from the field, so that the next key controls the ride.
            if (event.key === 'Enter' || event.key === 'Escape') event.currentTarget.blur()
          }}
        />
      }
    >
      <Paragraph level="small" weight="bold">
        {translate(messages.changeIntensity)}
      </Paragraph>
      <Keys>
        <InlineElementText
          id={messages.pressKeys}
          components={[<ArrowDownIcon key="down" size={14} />, <ArrowDownIcon key="up" size={14} style={{ rotate: '180deg' }} />]}
        />
      </Keys>
    </Tooltip>
  )
})

const Box = kitElement(NumberBox)({
  '&, && > *': { height: 'auto' },
  '&& > button': { width: 44, border: 'none', transition: 'none', '&:active': { filter: 'brightness(150%)' } },
})

const Keys = kitElement(Paragraph)({ display: 'flex', alignItems: 'center', gap: 4, fontSize: '1.4rem' })
