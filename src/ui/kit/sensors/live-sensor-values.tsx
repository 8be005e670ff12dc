import styled from '@emotion/styled'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { unitConversions } from '../../../domain/helpers/units'
import { translate } from '../../../members/locale/catalog'
import { numberText } from '../../../members/locale/number-text'
import { SignalBarsIcon } from '../icons/device-icons'
import { kitElement } from '../kit-element'
import { Heading, Paragraph } from '../text'
import { messages } from './messages'

/** A device's current readings, as observable values. */
export interface LiveSensorDevice {
  supportsHeartRate: boolean
  supportsPower: boolean
  supportsCadence: boolean
  supportsSpeed: boolean
  heartRate?: number | null
  power?: number | null
  cadence?: number | null
  /** Speed in km/h. */
  speed?: number | null
  /** Strength of the device's signal from 1 to 5, or nothing without a signal. */
  signalStrengthAsBars?: number | null
}

interface LiveSensorValuesProps {
  device: LiveSensorDevice
  size?: 'default' | 'small'
  /** The member whose units are used. */
  member?: { isMetric: boolean } | null
  className?: string
}

/** Shows a device's current readings and its signal strength. */
export const LiveSensorValues = observer(({ device, size = 'default', member, className }: LiveSensorValuesProps) => {
  const { signalStrengthAsBars: signal } = device
  const cells: [isShown: boolean, label: string, value: ReactNode, testId?: string][] = [
    [device.supportsHeartRate, messages.heartRate, textOf(device.heartRate), 'heartRateData'],
    [device.supportsPower, messages.watts, textOf(device.power), 'wattsData'],
    [device.supportsCadence, messages.cadence, textOf(device.cadence), 'cadenceData'],
    [device.supportsSpeed, messages.speed, speedText(device.speed, member?.isMetric), 'speedData'],
    [typeof signal === 'number', messages.signal, <SignalBarsIcon key="signal" signal={signal ?? 0} ariaLabel={`${signal} / 5`} />],
  ]
  return (
    <Cells className={className} size={size}>
      {cells.map(
        ([isShown, label, value, testId]) =>
          isShown && (
            <div key={label}>
              <Value tag="div" level={size === 'small' ? 7 : 5} data-testid={testId}>
                {value}
              </Value>
              <Paragraph level="micro">{translate(label)}</Paragraph>
            </div>
          ),
      )}
    </Cells>
  )
})

const textOf = (value?: number | null) => (value === undefined || value === null ? '---' : String(value))

function speedText(speed?: number | null, isMetric = false) {
  const shown = speed === undefined || speed === null ? speed : speed * (isMetric ? 1 : unitConversions.milesPerKilometre)
  const value = shown === undefined || shown === null ? '---' : numberText(shown, 1)
  return translate(isMetric ? messages.kilometresPerHour : messages.milesPerHour, { value })
}

const Cells = kitElement(
  'div',
  'size',
)<{ size: 'default' | 'small' }>(({ size }) => {
  const gap = size === 'small' ? 12 : 24
  // Each reading has a gap after it. This takes back the gap after the last one.
  return { display: 'flex', flexWrap: 'wrap', marginInlineEnd: -gap, '& > *': { marginInlineEnd: gap } }
})

// Style of a reading: digits of equal width, and room for three of them, so that nothing moves when the reading changes.
const Value = styled(Heading)({
  minWidth: 'calc(3ch + 1px)',
  fontVariantNumeric: 'tabular-nums',
  '& > span': { height: '1lh', justifyContent: 'flex-start' },
})
