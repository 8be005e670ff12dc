/*
 * Stacks an icon, a headline, an optional text and the caller's own controls in one centred
 * column, with the icon's grey chosen for the current theme mode.
 */
import type { ComponentType, ReactNode } from 'react'
import type { IconProps } from '../icons/icon'
import { kitElement } from '../kit-element'
import { Heading, Paragraph } from '../text'
import { currentTheme } from '../theme/theme'
import { pickForMode } from '../tokens'

interface EmptyStatePanelProps {
  /**
   * Passed as a component and not as an element, since the panel itself sets the icon's size and
   * colour.
   */
  icon: ComponentType<IconProps>
  headline: string
  /**
   * Without it no paragraph is drawn, so the column has no gap for it.
   */
  text?: string
  children?: ReactNode
}

/** Explains why a screen or panel is empty, and what the member can do about it. */
export const EmptyStatePanel = ({ icon: StateIcon, headline, text, children }: EmptyStatePanelProps) => (
  <Centred>
    <StateIcon size={40} color={pickForMode({ light: 'grey7', dark: 'grey12' } as const, currentTheme().mode)} />
    <Heading level={6} tag="h2">
      {headline}
    </Heading>
    {text && <Paragraph level="small">{text}</Paragraph>}
    {children}
  </Centred>
)

const Centred = kitElement('div')({
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  gap: 16,
  maxWidth: 350,
  marginInline: 'auto',
  textAlign: 'center',
})
