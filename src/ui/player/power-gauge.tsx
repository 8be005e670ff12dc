import { observer } from 'mobx-react-lite'
import type { PowerGaugeModel } from '../../player/view-model/power-gauge'
import { kitElement } from '../kit/kit-element'
import { colorPalette } from '../kit/tokens'

export type GaugeType = 'large' | 'medium' | 'groupWorkout' | 'small'

/** Heights in pixels of the gauge's bar and of the mark at the target. */
const heights: Record<GaugeType, { bar: number; mark: number }> = {
  large: { bar: 24, mark: 40 },
  medium: { bar: 16, mark: 22 },
  groupWorkout: { bar: 12, mark: 16 },
  small: { bar: 8, mark: 16 },
}

interface PowerGaugeBarProps {
  viewModel: PowerGaugeModel | null
  type?: GaugeType
  className?: string
}

/**
 * Bar whose length shows the rider's power, and whose colour shows how far it is from the target. It keeps its height while no power is
 * measured.
 */
export const PowerGaugeBar = observer(({ viewModel, type = 'small', className }: PowerGaugeBarProps) => {
  const { bar, mark } = heights[type]
  const { color, smoothedPowerPercent: power, targetPowerPercent: target } = viewModel ?? {}
  return (
    <Gauge className={className} style={{ height: bar }}>
      {viewModel && color && typeof power === 'number' && typeof target === 'number' && (
        <>
          <Bar style={{ width: `${Math.min(power, 100)}%`, background: `rgb(${color.r} ${color.g} ${color.b})` }} />
          {viewModel.inputs.showDot && (
            <Dot
              data-testid="powerBall"
              style={{ width: bar, height: bar, left: `calc(${Math.min(viewModel.averageIntervalPowerPercent, 100)}% - ${bar / 2}px)` }}
            />
          )}
          <Mark style={{ height: mark, left: `calc(${Math.min(target, 100)}% - 1px)` }} />
        </>
      )}
    </Gauge>
  )
})

const Gauge = kitElement('div')({ position: 'relative', flexShrink: 0, width: '100%' })

const Bar = kitElement('div')({ height: '100%', transition: 'none' })

const Dot = kitElement('div')({ position: 'absolute', top: 0, borderRadius: '50%', background: colorPalette.white, opacity: 0.8 })

const Mark = kitElement('div')({ position: 'absolute', top: '50%', width: 2, translate: '0 -50%', background: colorPalette.white })
