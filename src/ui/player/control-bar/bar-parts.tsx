import type { ComponentPropsWithRef, CSSProperties } from 'react'
import { Button, type ButtonProps } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { colorPalette } from '../../kit/tokens'

/** Media query for windows in which the buttons of the control bar have no room for their texts. */
export const onNarrowBars = '@media screen and (max-width: 1039.98px)'

/**
 * Button in the player's control bar. It reaches down to the window's edge, so that a hand that slips still hits it, and reacts as soon as
 * it's pressed.
 */
export const BarButton = kitElement(Button)<ButtonProps>({
  alignSelf: 'stretch',
  height: 'auto',
  minWidth: 44,
  border: 'none',
  borderRadius: 0,
  background: colorPalette.grey3,
  transition: 'none',
  // Hides the button's text in narrow windows, so that only its icon is left.
  [onNarrowBars]: { '& > span + span': { display: 'none' } },
  '&&:hover:not([disabled])': { background: colorPalette.grey5 },
  '&&:active:not([disabled])': { background: colorPalette.grey7 },
})

export const Group = (props: ComponentPropsWithRef<'div'> & { style?: CSSProperties }) => <GroupBox {...props} />

const GroupBox = kitElement('div')({ display: 'flex', alignItems: 'center', alignSelf: 'stretch', gap: 4, minWidth: 0 })
