import { keyframes } from '@emotion/react'
import type { ComponentPropsWithRef, CSSProperties } from 'react'
import { kitElement } from '../kit-element'
import { colorPalette, type PaletteColor, paletteColorForMode } from '../tokens'

interface SkeletonLook {
  /** Lets the placeholder for loading content flow with the text around it. */
  inline?: boolean
  baseColor?: PaletteColor
  highlightColor?: PaletteColor
}

export interface SkeletonProps extends SkeletonLook, ComponentPropsWithRef<'div'> {
  /** Number of bars that make up the placeholder, one below the other. */
  count?: number
  /** Space between the bars in pixels. */
  gap?: number
  width?: CSSProperties['width']
  height?: CSSProperties['height']
  borderRadius?: CSSProperties['borderRadius']
}

/** A placeholder for content that is still loading. */
export const Skeleton = ({ count = 1, gap = 8, width, height = 24, borderRadius = 2, style, ...props }: SkeletonProps) => (
  <div style={{ display: props.inline ? 'inline-grid' : 'grid', gap, gridTemplateRows: `repeat(${count}, 1fr)` }}>
    {Array.from({ length: count }, (_, row) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: all bars are the same.
      <Bar key={row} data-testid="loadingSkeleton" {...props} style={{ width, height, borderRadius, ...style }} />
    ))}
  </div>
)

const sweep = keyframes({ from: { transform: 'translateX(-166%)' }, to: { transform: 'translateX(166%)' } })

const Bar = kitElement('div')<SkeletonLook>(({ inline, baseColor, highlightColor, theme: { mode } }) => {
  const base = baseColor ? colorPalette[baseColor] : paletteColorForMode('grey12', 'grey4', mode)
  const highlight = highlightColor ? colorPalette[highlightColor] : paletteColorForMode('grey10', 'grey6', mode)
  return {
    position: 'relative',
    display: inline ? 'inline-block' : 'block',
    overflow: 'hidden',
    background: base,
    '&::after': {
      content: '""',
      position: 'absolute',
      top: 0,
      bottom: 0,
      left: 0,
      width: 1000,
      background: `linear-gradient(90deg, ${base}, ${highlight}, ${base})`,
      animation: `${sweep} 1.5s infinite`,
    },
  }
})
