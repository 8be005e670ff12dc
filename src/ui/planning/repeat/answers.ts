import { kitElement } from '../../kit/kit-element'

/** Row with the buttons that answer a question, such as how many days of a repeating activity to change. */
export const Answers = kitElement('div')({ display: 'flex', flexWrap: 'wrap', justifyContent: 'center', gap: 12, maxWidth: '100%' })
