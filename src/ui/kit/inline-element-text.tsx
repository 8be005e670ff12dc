import { observer } from 'mobx-react-lite'
import { cloneElement, Fragment, isValidElement, type ReactElement, type ReactNode } from 'react'
import { type MessageValues, translate } from '../../members/locale/catalog'

export interface InlineElementTextProps {
  id: string
  /** Elements may be among them. */
  values?: MessageValues
  /** What stands for the text's tags: `<0>Password</0>` becomes the first of these, with "Password" in it. */
  components?: readonly ReactElement[]
}

/** A translated text with links, bold words or line breaks in it. */
export const InlineElementText = observer(({ id, values = {}, components = [] }: InlineElementTextProps) => {
  const elements: ReactNode[] = [...components]
  const texts = Object.entries(values).map(([name, value]) => [name, isMarkup(value) ? `<${elements.push(value) - 1}/>` : value])
  const text = translate(id, Object.fromEntries(texts))
  return tag.test(text) ? fill(text.replace(/[\r\n]+/g, ''), elements) : text
})

const tag = /<([a-z\d]+)>(.*?)<\/\1>|<([a-z\d]+)\/>/is
const withoutContent = 'area base br col embed hr img input link meta param source track wbr'.split(' ')

/** Names that members give may hold what looks like a tag. They are shown as they are. */
const isMarkup = (value: unknown): value is ReactNode =>
  isValidElement(value) || (Array.isArray(value) && value.some(isValidElement)) || (typeof value === 'string' && value.includes('<'))

function fill(text: string, elements: readonly ReactNode[]): ReactNode[] {
  const [start, ...parts] = text.split(tag)
  const nodes: ReactNode[] = [start]
  // A tag gives three parts, with the text behind it as the fourth.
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
