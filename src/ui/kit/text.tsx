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
  /** The text colour of the mode when missing. */
  color?: PaletteColor
  /** Of label elements only. */
  htmlFor?: string
  /** Texts have no margin either way. */
  noMargin?: boolean
}

export interface ParagraphProps extends TextProps {
  level?: ParagraphLevel
  weight?: TextWeight
  /** Marks provisional text. */
  temp?: boolean
}

export interface HeadingProps extends TextProps {
  level?: HeadingLevel | `${HeadingLevel}`
  temp?: boolean
}

export interface LabelProps extends TextProps {
  level?: LabelLevel
  /** A short line before the text. */
  hasTick?: boolean
}

/** Body text. */
export const Paragraph = ({ tag = 'p', level = 'medium', ...props }: ParagraphProps) => <ParagraphText tag={tag} level={level} {...props} />

/** A title. Levels 7 and 8 are smaller than HTML's last heading. */
export const Heading = ({ level = 1, tag = `h${Math.min(Number(level), 6)}` as 'h1', ...props }: HeadingProps) => (
  <HeadingText tag={tag} level={level} {...props} />
)

/** Small upper-case text for units and short captions. */
export const Label = ({ level = 'small', ...props }: LabelProps) => <LabelText level={level} {...props} />

/** The element under every text of the kit. */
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

/** For captions of controls, which mustn't grow. Letters may still hang below their line. */
export const oneLine: CSSObject = { minWidth: 0, overflowX: 'clip', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }

interface LineClampProps {
  lines: number
  /** Shown on hovering; the text itself when missing. */
  title?: string
  style?: CSSProperties
  children?: ReactNode
}

/** Text of at most `lines` lines; an ellipsis shows that there is more. */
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
  /** In pixels, 1 when missing. */
  thickness?: number
  isVertical?: boolean
  /** Length in pixels; all the room there is when missing. */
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
