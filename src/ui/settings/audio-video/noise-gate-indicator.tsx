import { kitElement } from '../../kit/kit-element'
import { colorPalette } from '../../kit/tokens'

interface NoiseGateIndicatorProps {
  isEnabled: boolean
  /** The noise gate is closed: nobody speaks, so the microphone is muted. */
  isGating: boolean
  /** Somebody has just spoken, so the noise gate lets the microphone's sound through for a moment. */
  isHolding: boolean
  isMicrophoneOn: boolean
}

/** Shows administrators whether the noise gate lets the microphone's sound through. */
export const NoiseGateIndicator = ({ isEnabled, isGating, isHolding, isMicrophoneOn }: NoiseGateIndicatorProps) =>
  isEnabled && (
    <Dot
      data-testid="noiseGateIndicator"
      style={{
        background: colorPalette[!isMicrophoneOn ? 'grey8' : isGating ? 'red' : 'green'],
        borderColor: colorPalette[isMicrophoneOn && isHolding ? 'yellow' : 'grey8'],
      }}
    />
  )

const Dot = kitElement('span')({
  display: 'block',
  flexShrink: 0,
  boxSizing: 'border-box',
  width: 12,
  height: 12,
  border: '2px solid',
  borderRadius: '50%',
})
