import { observer } from 'mobx-react-lite'
import { cloneElement, Fragment, isValidElement, type ReactElement, type ReactNode } from 'react'
import { type MessageValues, translate } from '../../members/locale/catalog'

export interface InlineElementTextProps {
  id: string
  /** Values for the placeholders in the translated text. They can be React elements. */
  values?: MessageValues
  /** Elements for the tags in the translated text: `<0>Password</0>` becomes the first of them, with "Password" in it. */
  components?: readonly ReactElement[]
}

/** Shows a translated text with links, bold words or line breaks in it. */
export const InlineElementText = observer(({ id, values = {}, components = [] }: InlineElementTextProps) => {
  const elements: ReactNode[] = [...components]
  const texts = Object.entries(values).map(([name, value]) => [name, isMarkup(value) ? `<${elements.push(value) - 1}/>` : value])
  const text = translate(id, Object.fromEntries(texts))
  return tag.test(text) ? fill(text.replace(/[\r\n]+/g, ''), elements) : text
})

const tag = /<([a-z\d]+)>(.*?)<\/\1>|<([a-z\d]+)\/>/is
const withoutContent = 'area base br col embed hr img input link meta param source track wbr'.split(' ')

/**
 * True for values that are inserted into a translated text as elements. Texts with "<" are among them, as a member's name such as "<b>"
 * must not be read as a tag.
 */
const isMarkup = (value: unknown): value is ReactNode =>
  isValidElement(value) || (Array.isArray(value) && value.some(isValidElement)) || (typeof value === 'string' && value.includes('<'))

function fill(text: string, elements: readonly ReactNode[]): ReactNode[] {
  const [start, ...parts] = text.split(tag)
  const nodes: ReactNode[] = [start]
  // For each tag, `split` returns four parts: name and content of a tag such as "<0>Password</0>", the name of one such as "<1/>", and the
  // text after the tag.
  for (let at = 0; at < parts.length; at += 4) {
    const [paired, content, single, following] = parts.slice(at, at + 4)
    const element = elements[Number(paired ?? single)]
    const takesContent = isValidElement(element) && !withoutContent.includes(String(element.type))
    if (element === undefined || (paired && !takesContent))
      console.error(`No element fits the tag <${paired ?? `${single}/`}> in "${text}"`)
    if (!paired) nodes.push(<Fragment key={at}>{element}</Fragment>)
    else if (takesContent) nodes.push(cloneElement(element, { key: at }, ...fill(content!, elements)))
    else nodes.push(<Fragment key={at}>{fill(content!, elements)}</Fragment>)
    nodes.push(following)
  }
  return nodes
}
