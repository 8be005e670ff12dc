import type { ComponentPropsWithRef, CSSProperties } from 'react'
import { Button, type ButtonProps } from '../../kit/buttons'
import { kitElement } from '../../kit/kit-element'
import { colorPalette } from '../../kit/tokens'

/** Windows with less room than all texts need. */
export const onNarrowBars = '@media screen and (max-width: 1039.98px)'

/** As high as the bar, down to the window's edge: a hand that slips still hits. It shows at once that it's pressed. */
export const BarButton = kitElement(Button)<ButtonProps>({
  alignSelf: 'stretch',
  height: 'auto',
  minWidth: 44,
  border: 'none',
  borderRadius: 0,
  background: colorPalette.grey3,
  transition: 'none',
  // The sign is enough.
  [onNarrowBars]: { '& > span + span': { display: 'none' } },
  '&&:hover:not([disabled])': { background: colorPalette.grey5 },
  '&&:active:not([disabled])': { background: colorPalette.grey7 },
})

export const Group = (props: ComponentPropsWithRef<'div'> & { style?: CSSProperties }) => <GroupBox {...props} />

const GroupBox = kitElement('div')({ display: 'flex', alignItems: 'center', alignSelf: 'stretch', gap: 4, minWidth: 0 })
