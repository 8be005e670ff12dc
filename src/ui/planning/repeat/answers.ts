import { kitElement } from '../../kit/kit-element'

/** Row with the buttons that answer a question. */
export const Answers = kitElement('div')({ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: 12, maxWidth: '100%' })
