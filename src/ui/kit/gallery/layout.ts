import { kitElement } from '../kit-element'

export const Row = kitElement('div')({ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 16 })
export const Column = kitElement('div')({ display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: 16 })

/** A column as narrow as a side panel, for testing long translations. Its border shows which texts overflow. */
export const Narrow = kitElement(Column)({ width: 280, border: '1px dashed #838383' })
