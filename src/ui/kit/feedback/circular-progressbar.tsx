import type { CSSProperties } from 'react'
import { clamp } from '../../../domain/helpers/numbers'
import { currentTheme } from '../theme/theme'
import { colorPalette, defaultTextColor, fontFamily, paletteColorForMode } from '../tokens'

interface CircularProgressbarProps {
  percentage: number
  /** Width of the line that shows the progress, in percent of the drawing's width. */
  strokeWidth?: number
  /** How much of the circle the line covers at full progress, in percent. The rest stays open. */
  percentageOfCircleToShow?: number
  text?: string
  /** A smaller text below `text`. */
  textDetail?: string
  className?: string
  styles?: Partial<Record<'root' | 'trail' | 'path' | 'text', CSSProperties>>
}

/** Shows progress as an arc that begins at the top of a circle. */
export function CircularProgressbar(props: CircularProgressbarProps) {
  const { percentage, strokeWidth = 8, percentageOfCircleToShow = 0, text, textDetail, className, styles = {} } = props
  const { mode } = currentTheme()
  const radius = 50 - strokeWidth / 2
  const circumference = 2 * Math.PI * radius
  const shown = (circumference * percentageOfCircleToShow) / 100
  const missing = ((100 - clamp(percentage, 0, 100)) / 100) * shown + (circumference - shown)
  const circle = { cx: 50, cy: 50, r: radius, strokeWidth, fill: 'none', transform: 'rotate(-90 50 50)' }
  const textStyle = { fontFamily, fill: colorPalette[defaultTextColor(mode)], textAnchor: 'middle', dominantBaseline: 'central' } as const
  return (
    <svg
      viewBox="0 0 100 100"
      className={className}
      style={styles.root}
      role="img"
      aria-label={[text ?? `${percentage}%`, textDetail].join(' ')}
    >
      <circle
        {...circle}
        stroke={paletteColorForMode('grey12', 'grey6', mode)}
        strokeDasharray={`${shown} ${shown}`}
        style={styles.trail}
      />
      <circle
        {...circle}
        stroke={colorPalette.green}
        strokeDasharray={`${circumference} ${circumference}`}
        strokeDashoffset={missing}
        style={styles.path}
      />
      <text x={50} y={50} style={{ ...textStyle, fontSize: 20, fontWeight: 'bold', ...styles.text }}>
        {text}
      </text>
      <text x={50} y={72} style={{ ...textStyle, fontSize: 10, ...styles.text }}>
        {textDetail}
      </text>
    </svg>
  )
}
