import { Icon, type IconProps } from './icon'

/** An icon of an upright battery. `share` is the filled part, two thirds by default. */
export const BatteryIcon = ({ share = 2 / 3, ...props }: IconProps & { share?: number }) => (
  <Icon {...props}>
    <path
      fillRule="evenodd"
      d="M20 1h8a2 2 0 0 1 2 2v3h2a5 5 0 0 1 5 5v31a5 5 0 0 1-5 5H16a5 5 0 0 1-5-5V11a5 5 0 0 1 5-5h2V3a2 2 0 0 1 2-2zM16 10a1 1 0 0 0-1 1v31a1 1 0 0 0 1 1h16a1 1 0 0 0 1-1V11a1 1 0 0 0-1-1z"
    />
    <rect x="18" width="12" y={40 - 27 * share} height={27 * share} />
  </Icon>
)

/**
 * An icon that shows how full a device's battery is. `percent` is a number from 0 to 1. Below 0.26 the icon is yellow, as that may not last
 * for a long ride.
 */
export const BatteryLevelIcon = ({ percent = 1, color = 'grey12', size = 20, ...props }: IconProps & { percent?: number }) => (
  <BatteryIcon
    share={percent < 0.49 ? 0.25 : percent < 0.74 ? 0.5 : percent < 0.99 ? 0.75 : 1}
    color={percent < 0.26 ? 'yellow2' : color}
    size={size}
    {...props}
  />
)
