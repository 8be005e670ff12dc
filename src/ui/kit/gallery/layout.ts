import { kitElement } from '../kit-element'

export const Row = kitElement('div')({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 16 })
export const Column = kitElement('div')({ display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: 16 })

/** As wide as what stands in a side panel, for texts that are longer than the English ones. The line is there to see what crosses it. */
export const Narrow = kitElement(Column)({ width: 280, border: '1px dashed #838383' })
