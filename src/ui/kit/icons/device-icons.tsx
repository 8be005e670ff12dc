import { SensorType } from '../../../enums/devices'
import { currentTheme } from '../theme/theme'
import { paletteColorForMode } from '../tokens'
import { Icon, type IconProps } from './icon'
import { CadenceIcon, HeartRateIcon, PowerIcon, SpeedCadenceIcon, SpeedIcon, TrainerIcon, WattloomIcon } from './icons'

/** An icon that shows the signal strength of a device by up to five bars. */
export function SignalBarsIcon({ signal, ...props }: Omit<IconProps, 'color' | 'size'> & { signal: number }) {
  const { mode } = currentTheme()
  return (
    <Icon viewBox="0 0 24 18" width={24} height={18} {...props}>
      {[0, 1, 2, 3, 4].map((bar) => (
        <rect
          key={bar}
          x={bar * 5.57}
          width={1.715}
          y={14.145 - bar * 3.43}
          height={3.43 * (bar + 1)}
          fill={bar < signal ? paletteColorForMode('grey6', 'grey10', mode) : paletteColorForMode('grey9', 'grey7', mode)}
        />
      ))}
    </Icon>
  )
}

export const sensorTypeIcons: Partial<Record<SensorType, typeof HeartRateIcon>> = {
  [SensorType.HeartRate]: HeartRateIcon,
  [SensorType.Trainer]: TrainerIcon,
  [SensorType.Power]: PowerIcon,
  [SensorType.Speed]: SpeedIcon,
  [SensorType.Cadence]: CadenceIcon,
  [SensorType.SpeedCadence]: SpeedCadenceIcon,
  [SensorType.Wattloom]: WattloomIcon,
}

export function SensorTypeIcon({ sensor, ...props }: IconProps & { sensor: SensorType }) {
  const OfType = sensorTypeIcons[sensor]
  return OfType && <OfType {...props} />
}
