import { kitElement } from '../kit-element'

export const Row = kitElement('div')({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 16 })
export const Column = kitElement('div')({ display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: 16 })
