import type { ReactNode, SVGProps } from 'react'
import { isNonEmptyText } from '../focus'
import { elementProperties, kitElement } from '../kit-element'
import { currentTheme } from '../theme/theme'
import { colorPalette, defaultTextColor, type PaletteColor } from '../tokens'

export interface IconProps extends Omit<SVGProps<SVGSVGElement>, 'color' | 'children'> {
  /** Colour of the icon. Defaults to the text colour of the theme. */
  color?: PaletteColor
  /** Width and height in pixels. Defaults to 16. */
  size?: number
  /** Accessible name and tooltip of the icon. Screen readers skip icons without a name. */
  title?: string
  ariaLabel?: string
}

interface IconBaseProps extends IconProps {
  /** SVG shapes that make up the icon. Shapes without a colour of their own take the icon's. */
  children: ReactNode | ((color: PaletteColor) => ReactNode)
}

/**
 * An icon drawn on a grid of 48 by 48 units. `className` and `style` go to the element around the drawing, and all other props to the
 * drawing.
 */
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
        // The icon's own `color` and `size` must override those that buttons set for icons inside them.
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
