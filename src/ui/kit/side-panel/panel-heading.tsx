import { type ComponentPropsWithRef, type ComponentType, createContext, type MouseEvent, use, useId, useLayoutEffect } from 'react'
import type { IconProps } from '../icons/icon'
import { Logo } from '../icons/logo'
import { kitElement } from '../kit-element'
import { HorizontalRule, oneLine, Paragraph } from '../text'
import { currentTheme } from '../theme/theme'
import { colorPalette, paletteColorForMode, pickForMode } from '../tokens'
import { CloseSidePanelButton } from './close-side-panel-button'

/** A function that does nothing. `PanelHeadingContext` provides it wherever a heading isn't the name of the whole side panel. */
export const nameNothing = () => {}

/** Provides a function that gets the id of the text that names the side panel, or undefined when that text is removed. */
export const PanelHeadingContext = createContext<(id: string | undefined) => void>(nameNothing)

type HeadingIcon = ComponentType<IconProps> | 'logo-badge'

export interface SidePanelHeadingProps extends ComponentPropsWithRef<'div'> {
  headline?: string
  /** A second text after or below the panel's headline. */
  sub?: string
  icon?: HeadingIcon
  subIcon?: HeadingIcon
  /** Makes the close button close only the slide-out beside the side panel, not the side panel itself. */
  collapse?: boolean
  /** Called when the close button is clicked. `preventDefault` keeps the panel open. */
  backAction?: (event: MouseEvent<HTMLButtonElement>) => void
  /** Draws a red line, which marks the panel of a race. */
  race?: boolean
  automationId?: string
}

/** The bar at the top of a side panel. Screen readers call the panel by the bar's headline. */
export function SidePanelHeading(props: SidePanelHeadingProps) {
  const { headline, sub, icon, subIcon, collapse, backAction, race, automationId, children, ...rest } = props
  return (
    <Bar id={automationId} race={race} {...rest}>
      {icon && <HeadingIconDrawing icon={icon} />}
      {subIcon && (
        <>
          <HorizontalRule isVertical size={12} color="grey5" style={{ marginInline: 8 }} />
          <HeadingIconDrawing icon={subIcon} />
        </>
      )}
      <Texts hasIcon={Boolean(icon)}>
        {headline && <Headline>{headline}</Headline>}
        {sub && (
          <Paragraph tag="span" level={icon ? 'micro' : 'small'} weight={icon ? 'normal' : 'semibold'}>
            {icon ? sub : `\u00a0–\u00a0${sub}`}
          </Paragraph>
        )}
      </Texts>
      <Space>{children}</Space>
      <CloseSidePanelButton collapse={collapse} onClick={backAction} />
    </Bar>
  )
}

/** Returns the id for the text by which screen readers call the side panel, usually its headline. */
export function usePanelNameId(): string {
  const id = useId()
  const namePanel = use(PanelHeadingContext)
  useLayoutEffect(() => {
    namePanel(id)
    return () => namePanel(undefined)
  }, [namePanel, id])
  return id
}

function Headline({ children }: { children: string }) {
  return (
    <Paragraph id={usePanelNameId()} tag="h2" level="small" weight="semibold" data-testid="sidePanelHeading">
      {children}
    </Paragraph>
  )
}

function HeadingIconDrawing({ icon: Drawing }: { icon: HeadingIcon }) {
  const color = pickForMode({ light: 'grey4', dark: 'grey12' } as const, currentTheme().mode)
  return Drawing === 'logo-badge' ? <Logo variant="badge" size={20} color={color} /> : <Drawing size={20} color={color} />
}

const Bar = kitElement('div')<{ race?: boolean }>(({ race, theme: { mode } }) => ({
  position: 'relative',
  zIndex: 1,
  display: 'flex',
  flexShrink: 0,
  alignItems: 'center',
  boxSizing: 'border-box',
  height: 52,
  paddingInline: 16,
  background: paletteColorForMode('white', 'grey3', mode),
  borderBottom: race ? `3px solid ${colorPalette.red}` : `1px solid ${paletteColorForMode('grey13', 'grey5', mode)}`,
}))

const Texts = kitElement('div')<{ hasIcon: boolean }>(({ hasIcon }) => ({
  display: 'flex',
  minWidth: 0,
  ...(hasIcon && { flexDirection: 'column', marginInlineStart: 12, '& > *': { lineHeight: '1.8rem' } }),
  '& > h2, & > span': oneLine,
}))

const Space = kitElement('div')({ flex: 1, minWidth: 8 })
