import type { ComponentPropsWithRef, CSSProperties } from 'react'
import { Button, type ButtonProps } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { colorPalette } from '../../kit/tokens'

/** Media query for windows too narrow for all texts of the control bar. */
export const onNarrowBars = '@media screen and (max-width: 1039.98px)'

/** Button as high as the control bar, down to the window's edge, so that a hand that slips still hits it. Reacts to a press at once. */
export const BarButton = kitElement(Button)<ButtonProps>({
  alignSelf: 'stretch',
  height: 'auto',
  minWidth: 44,
  border: 'none',
  borderRadius: 0,
  background: colorPalette.grey3,
  transition: 'none',
  // Narrow bars show only the button's icon.
  [onNarrowBars]: { '& > span + span': { display: 'none' } },
  '&&:hover:not([disabled])': { background: colorPalette.grey5 },
  '&&:active:not([disabled])': { background: colorPalette.grey7 },
})

export const Group = (props: ComponentPropsWithRef<'div'> & { style?: CSSProperties }) => <GroupBox {...props} />

const GroupBox = kitElement('div')({ display: 'flex', alignItems: 'center', alignSelf: 'stretch', gap: 4, minWidth: 0 })
