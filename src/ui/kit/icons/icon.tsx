import type { ReactNode, SVGProps } from 'react'
import { isNonEmptyText } from '../focus'
import { elementProperties, kitElement } from '../kit-element'
import { currentTheme } from '../theme/theme'
import { colorPalette, defaultTextColor, type PaletteColor } from '../tokens'

export interface IconProps extends Omit<SVGProps<SVGSVGElement>, 'color' | 'children'> {
  /** The text colour of the mode when missing. */
  color?: PaletteColor
  /** Width and height in pixels, 16 when missing. */
  size?: number
  /** Names the icon for screen readers and on hovering. Without a name, screen readers skip it. */
  title?: string
  ariaLabel?: string
}

interface IconBaseProps extends IconProps {
  /** Shapes without a colour of their own take the icon's. */
  children: ReactNode | ((color: PaletteColor) => ReactNode)
}

/** A drawing on a grid of 48 by 48 units. `className` and `style` go to the element around it, all else to the drawing. */
export function Icon({ children, color, size, viewBox = '0 0 48 48', title, ariaLabel, className, style, ...props }: IconBaseProps) {
  const { mode } = currentTheme()
  const drawn = color ?? defaultTextColor(mode)
  const attributes = { 'aria-label': ariaLabel, ...elementProperties(props) }
  return (
    <IconWrapper className={className} style={style}>
      {/* biome-ignore lint/a11y/noSvgWithoutTitle: named by its properties, or hidden from screen readers. */}
      <svg
        xmlns="http://www.w3.org/2000/svg"
        width={size ?? 16}
        height={size ?? 16}
        viewBox={viewBox}
        fill={colorPalette[drawn]}
        {...attributes}
        {...accessibility(title, attributes)}
        // Whoever asks for a colour or a size means it, also in a button, which has its own for all others.
        style={{ fill: color && colorPalette[color], width: size, height: props.height ?? size }}
      >
        {isNonEmptyText(title) && <title>{title}</title>}
        {typeof children === 'function' ? children(drawn) : children}
      </svg>
    </IconWrapper>
  )
}

const IconWrapper = kitElement('span')({ display: 'flex', alignItems: 'center', justifyContent: 'center' })

function accessibility(title: string | undefined, props: SVGProps<SVGSVGElement>): SVGProps<SVGSVGElement> {
  const isNamed = [title, props['aria-label'], props['aria-labelledby']].some(isNonEmptyText)
  if (isNamed) return isNonEmptyText(props.role) ? {} : { role: 'img' }
  const isUsed = [props['aria-hidden'], props.role, props.tabIndex, props.onClick].some((value) => value !== undefined)
  return isUsed || String(props.focusable) === 'true' ? {} : { 'aria-hidden': true, focusable: false }
}
