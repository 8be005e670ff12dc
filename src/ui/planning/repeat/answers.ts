import { kitElement } from '../../kit/kit-element'

/** The row of buttons that ends a question. */
export const Answers = kitElement('div')({ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: 12, maxWidth: '100%' })
