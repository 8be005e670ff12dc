import { keyframes } from '@emotion/react'
import type { CSSProperties } from 'react'
import { isNonEmptyText, SrOnly } from './focus'
import { kitElement } from './kit-element'
import { useReducedMotion } from './theme/reduced-motion'
import { currentTheme } from './theme/theme'
import { withOptionalThemeProvider } from './theme/theme-provider'
import { colorPalette } from './tokens'

export interface LoadingSpinnerProps {
  /** Size in pixels. Defaults to 32. */
  size?: number
  /** Colours of the spinner. Defaults to those of the theme. "overlay" is for pictures and coloured surfaces. */
  variant?: 'dark' | 'light' | 'overlay'
  /** Hides the spinner from screen readers, for places that already tell them that something is loading. */
  isDecorative?: boolean
  /** Text for screen readers. */
  title?: string
  'aria-label'?: string
}

const drawings = {
  light: { ring: colorPalette.black, ringOpacity: 0.1, arc: colorPalette.red },
  dark: { ring: colorPalette.white, ringOpacity: 0.1, arc: colorPalette.red },
  overlay: { ring: colorPalette.grey13, ringOpacity: 0.3, arc: colorPalette.white },
}

export const LoadingSpinner = withOptionalThemeProvider(function LoadingSpinner({
  size = 32,
  variant,
  isDecorative,
  title,
  'aria-label': label,
}: LoadingSpinnerProps) {
  const { mode, translatableStrings } = currentTheme()
  const isStill = useReducedMotion()
  const { ring, ringOpacity, arc } = drawings[variant ?? mode]
  return (
    <LoadingSpinnerWrapper
      isTurning={!isStill}
      style={{ '--loading-spinner-size': `${size}px` } as CSSProperties}
      {...(isDecorative ? { 'aria-hidden': true } : { role: 'status' })}
    >
      <svg width="100%" height="100%" viewBox="0 0 48 48" aria-hidden="true">
        {isStill ? (
          <g fill={arc}>
            <circle cx="10" cy="24" r="4" opacity="0.4" />
            <circle cx="24" cy="24" r="4" opacity="0.7" />
            <circle cx="38" cy="24" r="4" />
          </g>
        ) : (
          <g fill="none" strokeWidth="5.33">
            <circle cx="24" cy="24" r="21.335" stroke={ring} strokeOpacity={ringOpacity} />
            <path d="M2.665 24A21.335 21.335 0 0 0 24 45.335" stroke={arc} />
          </g>
        )}
      </svg>
      {!isDecorative && <SrOnly>{[label, title].find(isNonEmptyText)?.trim() ?? translatableStrings.srLoading}</SrOnly>}
    </LoadingSpinnerWrapper>
  )
})

const turn = keyframes({ to: { transform: 'rotate(360deg)' } })

export const LoadingSpinnerWrapper = kitElement('span')<{ isTurning?: boolean }>(
  {
    display: 'inline-flex',
    flexShrink: 0,
    alignItems: 'center',
    justifyContent: 'center',
    width: 'var(--loading-spinner-size)',
    height: 'var(--loading-spinner-size)',
  },
  ({ isTurning }) => isTurning && { animation: `${turn} 800ms ease-in-out infinite` },
)

/** Another name for the loading spinner, by which screens import it. */
export const Loader = LoadingSpinner
