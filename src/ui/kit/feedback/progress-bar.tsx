import type { ComponentPropsWithRef, CSSProperties } from 'react'
import { kitElement } from '../kit-element'
import { colorPalette, type PaletteColor, paletteColorForMode } from '../tokens'

export interface ProgressBarProps extends ComponentPropsWithRef<'div'> {
  /** The progress, from 0 to 1. */
  percentComplete: number
  /** Height of the bar in pixels. */
  thickness?: number
  backgroundColor?: PaletteColor
  fillColor?: PaletteColor
}

/** A progress bar. Needs an `aria-label` or `aria-labelledby`. */
export function ProgressBar({ percentComplete, thickness = 4, backgroundColor, fillColor = 'green', style, ...props }: ProgressBarProps) {
  if (!(percentComplete >= 0 && percentComplete <= 1)) throw new Error('`percentComplete` must be a decimal between 0 and 1!')
  const thicknessStyle = { '--progress-bar-thickness': `${thickness}px` } as CSSProperties
  return (
    <Background
      aria-valuetext={`${Math.round(percentComplete * 100)}%`}
      data-testid="progressBarBackground"
      {...props}
      color={backgroundColor}
      style={{ ...thicknessStyle, ...style }}
      role="progressbar"
      aria-valuemin={0}
      aria-valuemax={1}
      aria-valuenow={percentComplete}
    >
      <Foreground
        data-testid="progressBarForeground"
        color={fillColor}
        style={{ ...thicknessStyle, width: `${percentComplete * 100}%`, ...style }}
      />
    </Background>
  )
}

const Background = kitElement(
  'div',
  'color',
)<{ color?: PaletteColor }>(({ color, theme }) => ({
  width: '100%',
  height: 'var(--progress-bar-thickness)',
  borderRadius: 'calc(var(--progress-bar-thickness) / 2)',
  overflow: 'hidden',
  background: color ? colorPalette[color] : paletteColorForMode('grey12', 'grey6', theme.mode),
}))

const Foreground = kitElement(
  'div',
  'color',
)<{ color: PaletteColor }>(({ color }) => ({
  height: 'var(--progress-bar-thickness)',
  borderRadius: 'calc(var(--progress-bar-thickness) / 2)',
  background: colorPalette[color],
  transition: 'width 400ms',
}))
