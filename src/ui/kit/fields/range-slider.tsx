import styled from '@emotion/styled'
import type { ComponentPropsWithRef, CSSProperties } from 'react'
import { clamp, finiteOrZero } from '../../../domain/helpers/numbers'
import { focusRingStyle } from '../focus'
import { kitElement } from '../kit-element'
import { Paragraph } from '../text'
import { colorPalette, paletteColorForMode, type ThemeMode } from '../tokens'
import { disabledFieldStyle } from './field-styles'

export interface RangeSliderProps extends Omit<ComponentPropsWithRef<'input'>, 'type' | 'min' | 'max' | 'value' | 'step' | 'disabled'> {
  min: number
  max: number
  value: number
  step?: number
  isDisabled?: boolean
  /** Shows a tick at each step. */
  showStepMarkers?: boolean
  /** Shows the value under the thumb. */
  shouldShowValue?: boolean
  /** The slider's value as text, such as "33%", for its label and for screen readers. */
  valueText?: string
  /** A paler text after the slider's value, such as "/ 9". */
  valueTextDetail?: string
  /** Size of the slider's round handle. "default" is the larger one. */
  level?: 'default' | 'small'
  hideProgressBar?: boolean
  /** CSS class of the element around the slider, which also gets `style`. Props that aren't declared here go to the `input` element. */
  className?: string
}

export function RangeSlider({
  min,
  max,
  value,
  step = 1,
  isDisabled = false,
  showStepMarkers = false,
  shouldShowValue = false,
  valueText,
  valueTextDetail,
  level = 'small',
  hideProgressBar = false,
  className,
  style,
  ...props
}: RangeSliderProps) {
  const progress = clamp(finiteOrZero((value - min) / (max - min)), 0, 1)
  const thumb = level === 'small' ? 16 : 24
  return (
    <RangeWrapper className={className} isDisabled={isDisabled} style={{ '--range-thumb': `${thumb}px`, ...style } as CSSProperties}>
      <Relative>
        {showStepMarkers && !isDisabled && <StepMarkers min={min} max={max} value={value} step={step} />}
        <RangeElement
          min={min}
          max={max}
          value={value}
          step={step}
          disabled={isDisabled}
          hideProgressBar={hideProgressBar}
          style={{ '--range-progress': progress } as CSSProperties}
          aria-valuetext={valueText && [valueText, valueTextDetail].join(' ').trim()}
          {...props}
          type="range"
        />
      </Relative>
      {shouldShowValue && (
        <Outer>
          <Inner tag="span" style={{ '--range-middle': `calc(${progress} * (100cqw - ${thumb}px) + ${thumb / 2}px)` } as CSSProperties}>
            {valueText ?? value}
            {valueTextDetail && <Detail> {valueTextDetail}</Detail>}
          </Inner>
        </Outer>
      )}
    </RangeWrapper>
  )
}

/** The largest number of step marks on a slider. More couldn't be told apart. */
const mostMarkers = 1000

function StepMarkers({ min, max, value, step }: Pick<RangeSliderProps, 'min' | 'max' | 'value' | 'step'>) {
  const size = Math.max(Number(step) || 1, 0.000001)
  // A little is added before rounding down, as rounding errors make 0.3 / 0.1 slightly less than 3.
  const steps = clamp(Math.floor(Math.abs(max - min) / size + 0.000001), 0, mostMarkers - 1)
  return (
    <Markers>
      {Array.from({ length: steps + 1 }, (_, index) => {
        const isCovered = (index === 0 && value === min) || (index === steps && value === max)
        return (
          <StepMarker
            // biome-ignore lint/suspicious/noArrayIndexKey: a marker has no other key.
            key={index}
            isActive={value >= min + index * size}
            style={{ left: `calc(${index / (steps || 1)} * (100% - var(--range-thumb)))`, visibility: isCovered ? 'hidden' : undefined }}
          />
        )
      })}
    </Markers>
  )
}

const RangeWrapper = kitElement('div')<{ isDisabled: boolean }>(
  { width: '100%', direction: 'ltr', transition: 'opacity 200ms ease' },
  ({ isDisabled }) => isDisabled && disabledFieldStyle,
)

const Relative = kitElement('div')(({ theme }) => ({
  position: 'relative',
  display: 'flex',
  borderRadius: 2,
  '&:has(:focus-visible)': focusRingStyle({ theme }),
}))

const progressColor = colorPalette.red
const trackColor = (mode?: ThemeMode) => paletteColorForMode('grey10', 'grey7', mode)

const RangeElement = kitElement('input')<{ hideProgressBar: boolean }>(({ hideProgressBar, theme }) => ({
  position: 'relative',
  width: '100%',
  // Extends the area in which the slider reacts to touch by 8 px, as wet fingers miss easily.
  height: 'calc(var(--range-thumb) + 16px)',
  margin: '-8px 0',
  padding: 0,
  outline: 'none',
  appearance: 'none',
  background: 'transparent',
  cursor: 'inherit',
  '&::-webkit-slider-runnable-track': {
    height: 2,
    borderRadius: 2,
    background: trackColor(theme.mode),
    ...(!hideProgressBar && {
      // The coloured part of the slider's track. It ends under the middle of the round handle.
      backgroundImage: `linear-gradient(${progressColor}, ${progressColor})`,
      backgroundSize: 'calc(0.5 * var(--range-thumb) + var(--range-progress) * (100% - var(--range-thumb))) 100%',
      backgroundRepeat: 'no-repeat',
    }),
  },
  '&::-webkit-slider-thumb': {
    boxSizing: 'border-box',
    width: 'var(--range-thumb)',
    height: 'var(--range-thumb)',
    marginTop: 'calc(1px - 0.5 * var(--range-thumb))',
    appearance: 'none',
    border: `1px solid ${colorPalette.grey9}`,
    borderRadius: '50%',
    background: colorPalette.white,
    cursor: 'pointer',
    transition: 'all 200ms ease',
  },
  '&:disabled::-webkit-slider-thumb': { cursor: 'inherit' },
}))

const Markers = kitElement('div')({ position: 'absolute', insetInline: 0, height: '100%' })

/**
 * The mark for one step of a slider. Its box is as wide as the slider's handle, so that both have the same centre when the handle is there.
 */
const StepMarker = kitElement('div')<{ isActive: boolean }>(({ isActive, theme }) => ({
  position: 'absolute',
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  width: 'var(--range-thumb)',
  height: '100%',
  '&:first-of-type': { justifyContent: 'flex-start' },
  '&:last-of-type': { justifyContent: 'flex-end' },
  '&::before': { content: '""', width: 2, height: 8, borderRadius: 2, background: isActive ? progressColor : trackColor(theme.mode) },
}))

const Outer = kitElement('div')({ containerType: 'inline-size', height: '2.4rem', marginTop: 4 })

/** The text with the slider's value. It's centred under the slider's handle, but always within the slider. */
const Inner = styled(Paragraph)({
  position: 'absolute',
  translate: 'clamp(0px, var(--range-middle) - 50%, 100cqw - 100%)',
  whiteSpace: 'nowrap',
  userSelect: 'none',
})

const Detail = kitElement('span')(({ theme }) => ({ color: paletteColorForMode('grey7', 'grey10', theme.mode) }))
