import type { CSSObject, Theme } from '@emotion/react'
import styled from '@emotion/styled'
import { type CSSProperties, type ElementType, type HTMLAttributes, isValidElement, type ReactNode, type RefAttributes } from 'react'
import { kitElement } from './kit-element'
import {
  colorPalette,
  defaultTextColor,
  fontFamily,
  fontWeightStyle,
  type HeadingLevel,
  type LabelLevel,
  type PaletteColor,
  type ParagraphLevel,
  paletteColorForMode,
  type TextWeight,
  tempMarkerStyle,
  tickStyle,
  typeScaleStyle,
  typographyScale,
} from './tokens'

export interface TextProps extends Omit<HTMLAttributes<HTMLElement>, 'color'>, RefAttributes<HTMLElement> {
  tag?: ElementType
  /** Colour of the text. Defaults to the text colour of the theme. */
  color?: PaletteColor
  /** Id of the field that a label belongs to. Only `label` elements may have it. */
  htmlFor?: string
  /** This prop has no effect, as texts never have a margin. */
  noMargin?: boolean
}

export interface ParagraphProps extends TextProps {
  level?: ParagraphLevel
  weight?: TextWeight
  /** Marks the text as provisional. */
  temp?: boolean
}

export interface HeadingProps extends TextProps {
  level?: HeadingLevel | `${HeadingLevel}`
  temp?: boolean
}

export interface LabelProps extends TextProps {
  level?: LabelLevel
  /** Draws a short line before the text. */
  hasTick?: boolean
}

/** Body text. */
export const Paragraph = ({ tag = 'p', level = 'medium', ...props }: ParagraphProps) => <ParagraphText tag={tag} level={level} {...props} />

/** A heading. Levels 7 and 8 are smaller than level 6, the last one that HTML has. */
export const Heading = ({ level = 1, tag = `h${Math.min(Number(level), 6)}` as 'h1', ...props }: HeadingProps) => (
  <HeadingText tag={tag} level={level} {...props} />
)

/** Small upper-case text for units and short captions. */
export const Label = ({ level = 'small', ...props }: LabelProps) => <LabelText level={level} {...props} />

/** The component that all other text components are based on. */
export function BaseTypography(props: TextProps) {
  if (props.htmlFor && props.tag !== 'label') throw new Error('htmlFor can only be used with label tag')
  return <Text {...props} />
}

const ownProps = ['color', 'hasTick', 'level', 'noMargin', 'temp', 'theme', 'weight']
const Text = kitElement('span', ...ownProps)<TextProps>({ fontFamily, margin: 0, textWrap: 'pretty' })

const textColor = ({ theme }: { theme: Theme }) => ({ color: colorPalette[defaultTextColor(theme.mode)] })

const ParagraphText = styled(BaseTypography)<ParagraphProps>(
  textColor,
  typeScaleStyle(typographyScale.paragraph),
  fontWeightStyle,
  tempMarkerStyle,
)
const HeadingText = styled(BaseTypography)<HeadingProps>(textColor, typeScaleStyle(typographyScale.heading), tempMarkerStyle)
const LabelText = styled(BaseTypography)<LabelProps>(textColor, typeScaleStyle(typographyScale.label), tickStyle, {
  '&::before': { background: 'currentColor' },
})

/**
 * Style that keeps the caption of a control on one line, which ends with an ellipsis if it's too long. Letters such as "g" may still reach
 * below the line.
 */
export const oneLine: CSSObject = { minWidth: 0, overflowX: 'clip', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }

interface LineClampProps {
  lines: number
  /** Tooltip of the text. Defaults to the text itself. */
  title?: string
  style?: CSSProperties
  children?: ReactNode
}

/** Shows at most `lines` lines of a text. An ellipsis shows that there is more. */
export const LineClamp = ({ lines, title, style, children }: LineClampProps) => (
  <ClampedText lines={lines} title={title || plainText(children)} style={{ '--line-clamp-lines': lines, ...style } as CSSProperties}>
    {children}
  </ClampedText>
)

const ClampedText = kitElement('span')<{ lines: number }>(({ lines }) => ({
  display: '-webkit-box',
  WebkitBoxOrient: 'vertical',
  WebkitLineClamp: 'var(--line-clamp-lines)',
  overflow: 'hidden',
  ...(lines === 1 && { wordBreak: 'break-all' }),
}))

function plainText(children: ReactNode): string {
  if (typeof children === 'string') return children
  if (Array.isArray(children)) return children.map(plainText).join('')
  return isValidElement<{ children?: ReactNode }>(children) ? plainText(children.props.children) : ''
}

interface HorizontalRuleProps extends RefAttributes<HTMLHRElement> {
  /** Thickness of the line in pixels. Defaults to 1. */
  thickness?: number
  isVertical?: boolean
  /** Length of the line in pixels. Defaults to the available room. */
  size?: number
  color?: PaletteColor
  style?: CSSProperties
}

export function HorizontalRule({ thickness, isVertical, size, style, ...props }: HorizontalRuleProps) {
  const sizes = [size ? `${size}px` : '100%', `${thickness || 1}px`]
  const [width, height] = isVertical ? sizes.reverse() : sizes
  return (
    <Rule
      aria-orientation={isVertical ? 'vertical' : undefined}
      style={{ '--horizontal-rule-width': width, '--horizontal-rule-height': height, ...style } as CSSProperties}
      {...props}
    />
  )
}

const Rule = kitElement(
  'hr',
  'color',
)<{ color?: PaletteColor }>(({ color, theme }) => ({
  flexShrink: 0,
  width: 'var(--horizontal-rule-width)',
  height: 'var(--horizontal-rule-height)',
  margin: 0,
  border: 'none',
  background: color ? colorPalette[color] : paletteColorForMode('grey13', 'grey6', theme.mode),
}))
