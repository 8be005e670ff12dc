import type { CSSObject } from '@emotion/react'
import { type CSSProperties, type ReactNode, useCallback, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react'
import { tabbable } from 'tabbable'
import { throttled } from '../../core/throttle'
import { useResizeCallback } from './element-size'
import { insideRing } from './focus'
import { kitElement } from './kit-element'
import { currentTheme } from './theme/theme'
import { colorPalette, pickForMode, type ThemeMode } from './tokens'

type ScrollBoxLevel = 'primary' | 'secondary'

export interface ScrollBoxProps {
  /** Style of the scroll bars. With "secondary", they are always visible. */
  level?: ScrollBoxLevel
  /** Fades the lower end of the content while there's more below. */
  gradient?: boolean
  theme?: ThemeMode
  style?: CSSProperties
  onScroll?: (scrollTop: number) => void
  /** Called with the element that scrolls, and with null when it's removed. */
  scrollRef?: (element: HTMLElement | null) => void
  /** Whenever this value changes, the scroll box measures its content again. */
  refresh?: unknown
  children?: ReactNode
}

/** Width in pixels of the browser's own scroll bars, which are hidden beyond the edges of the scroll box. */
const nativeBar = 14

const axes = {
  vertical: { offset: 'scrollTop', content: 'scrollHeight', visible: 'offsetHeight', room: 'clientHeight' },
  horizontal: { offset: 'scrollLeft', content: 'scrollWidth', visible: 'offsetWidth', room: 'clientWidth' },
} as const

type Axis = keyof typeof axes

/** A scroll bar's state, in percent: how far the content is scrolled, and how much of it is visible. */
interface Bar {
  position: number
  thumb: number
  /** Length of the scroll bar in pixels. */
  length: number
}

/** A scrollable area. It has scroll bars of its own, which look the same on all systems and take no space. */
export function ScrollBox({ level = 'primary', gradient = false, theme, style, onScroll, scrollRef, refresh, children }: ScrollBoxProps) {
  const [area, setArea] = useState<HTMLElement | null>(null)
  const [content, setContent] = useState<Element | null>(null)
  const [bars, setBars] = useState<Partial<Record<Axis, Bar>>>({})
  const [hasControls, setHasControls] = useState(true)
  const { mode } = currentTheme()

  const measure = useCallback(() => area && setBars({ vertical: barOf(area, 'vertical'), horizontal: barOf(area, 'horizontal') }), [area])
  const measureContent = useCallback(() => {
    measure()
    if (area) setHasControls(tabbable(area).length > 0)
  }, [area, measure])
  useResizeCallback(area, measure)
  useResizeCallback(content, measureContent)
  useLayoutEffect(() => setContent(area?.firstElementChild ?? null))
  // biome-ignore lint/correctness/useExhaustiveDependencies: any change of `refresh` measures again.
  useEffect(measureContent, [measureContent, refresh])

  const tellScroll = useEffectEvent(() => onScroll?.(area?.scrollTop ?? 0))
  useEffect(() => {
    const follow = throttled(() => {
      measure()
      tellScroll()
    }, 16)
    area?.addEventListener('scroll', follow)
    return () => {
      area?.removeEventListener('scroll', follow)
      follow.cancel()
    }
  }, [area, measure])

  const attach = useCallback(
    (element: HTMLElement | null) => {
      setArea(element)
      scrollRef?.(element)
    },
    [scrollRef],
  )
  const hasMoreToSee = bars.vertical !== undefined || bars.horizontal !== undefined
  const hasMoreBelow = bars.vertical !== undefined && bars.vertical.position < 100
  return (
    <Box style={style}>
      {/* If no control inside can have the focus, the scrollable area itself can, so that the arrow keys scroll it. */}
      <Area ref={attach} isFading={gradient && hasMoreBelow} tabIndex={hasMoreToSee && !hasControls ? 0 : undefined}>
        {children}
      </Area>
      {(Object.keys(axes) as Axis[]).map(
        (axis) => bars[axis] && <ScrollBar key={axis} axis={axis} area={area} level={level} mode={theme ?? mode} {...bars[axis]} />,
      )}
    </Box>
  )
}

function barOf(area: HTMLElement, axis: Axis): Bar | undefined {
  const { offset, content, visible } = axes[axis]
  if (area[content] <= area[visible]) return undefined
  return {
    position: Math.round((area[offset] / wayOf(area, axis)) * 1000) / 10,
    thumb: Math.max(1, Math.round((100 * area[visible]) / area[content])),
    length: area[visible] - nativeBar,
  }
}

/** How far the content of a scrollable area can be scrolled, in pixels. */
const wayOf = (area: HTMLElement, axis: Axis) => area[axes[axis].content] - area[axes[axis].room]

interface ScrollBarProps extends Bar {
  axis: Axis
  area: HTMLElement | null
  level: ScrollBoxLevel
  mode: ThemeMode
}

/** A scroll bar for mouse and touch. Keys scroll the content directly, without the scroll bar. */
const ScrollBar = ({ axis, area, level, mode, position, thumb, length }: ScrollBarProps) => (
  <Track
    type="range"
    aria-hidden
    tabIndex={-1}
    min="0.0"
    max="100.0"
    step="0.1"
    value={position}
    onChange={({ target }) => {
      if (area) area[axes[axis].offset] = (Number(target.value) / 100) * wayOf(area, axis)
    }}
    axis={axis}
    level={level}
    theme={{ mode }}
    style={{ [axis === 'vertical' ? 'height' : 'width']: length, '--thumb': `${thumb}%` } as CSSProperties}
  />
)

const Box = kitElement('div')(({ theme }) => ({
  position: 'relative',
  height: '100%',
  overflow: 'hidden',
  direction: 'ltr',
  // The focus ring of the scrollable area is drawn inside the scroll box, which would cut off an outer one.
  '&:has(> :focus-visible)::after': { ...insideRing(theme.mode), content: '""', position: 'absolute', inset: 0, pointerEvents: 'none' },
}))

const Area = kitElement('div')<{ isFading: boolean }>(({ isFading }) => ({
  position: 'relative',
  width: `calc(100% + ${nativeBar}px)`,
  height: `calc(100% + ${nativeBar}px)`,
  overflow: 'scroll',
  '&::-webkit-scrollbar': { width: nativeBar, height: nativeBar },
  'html[dir="rtl"] & > *': { direction: 'rtl' },
  ...(isFading && { maskImage: `linear-gradient(to top, transparent ${nativeBar}px, black ${nativeBar + 120}px)` }),
}))

const places: Record<Axis, CSSObject> = {
  vertical: { top: 0, right: 0, writingMode: 'vertical-lr', width: 14 },
  horizontal: { left: 0, bottom: 0, height: 14 },
}

const Track = kitElement('input')<{ axis: Axis; level: ScrollBoxLevel }>(({ axis, level, theme: { mode } }) => {
  const color = colorPalette[pickForMode({ light: 'grey9', dark: 'grey7' } as const, mode)]
  const thumb = (opacity: number) => ({ '&::-webkit-slider-thumb': { opacity } })
  return {
    position: 'absolute',
    ...places[axis],
    margin: 0,
    appearance: 'none',
    background: 'transparent',
    '&::-webkit-slider-thumb': {
      appearance: 'none',
      inlineSize: 'max(120px, var(--thumb))',
      blockSize: 8,
      borderRadius: 4,
      background: color,
      opacity: level === 'primary' ? 0 : 0.6,
      transition: 'opacity 200ms',
    },
    ...(level === 'primary' && { '*:hover > &': thumb(0.4) }),
    '&&:hover, &&:active': thumb(1),
  }
})
