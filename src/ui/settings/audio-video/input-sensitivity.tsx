import { useState } from 'react'
import { translate } from '../../../members/locale/catalog'
import { DeviceSettingKey } from '../../../members/setting-keys'
import { RangeSlider } from '../../kit/fields/range-slider'
import { kitElement } from '../../kit/kit-element'
import { colorPalette } from '../../kit/tokens'
import { useMemberSetting } from '../../shell/hooks'
import { messages } from './messages'

/** Highest value of the slider for the microphone's sensitivity, and of the meter below it. */
const mostSensitivity = 20

/** Shows how much the loudness at the microphone changes. The bar is green where a change is large enough to count as speech. */
export function InputSensitivityMeter({ gain }: { gain: number }) {
  const [sensitivity, changeSensitivity] = useMemberSetting(DeviceSettingKey.NoiseGateThreshold)
  const [heard, hear] = useState({ gain, change: 0 })
  if (gain !== heard.gain) hear({ gain, change: Math.min(mostSensitivity, Math.abs(gain - heard.gain)) })
  const share = (level: number) => `${(level / mostSensitivity) * 100}%`
  const quiet = Math.min(heard.change, sensitivity)
  return (
    <Track>
      <Bar data-testid="quietChange" style={{ left: 0, width: share(quiet), background: colorPalette.grey8 }} />
      <Bar
        data-testid="loudChange"
        style={{ left: share(sensitivity), width: share(heard.change - quiet), background: colorPalette.green }}
      />
      <RangeSlider
        aria-label={translate(messages.inputSensitivity)}
        min={0}
        max={mostSensitivity}
        hideProgressBar
        value={sensitivity}
        onChange={({ target }) => void changeSensitivity(Number(target.value))}
      />
    </Track>
  )
}

const Track = kitElement('div')({ position: 'relative', display: 'flex', alignItems: 'center', width: 400, maxWidth: '100%', height: 32 })

const Bar = kitElement('span')({ position: 'absolute', height: 8, borderRadius: 4 })
