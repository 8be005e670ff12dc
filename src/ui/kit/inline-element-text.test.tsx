import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { defineMessages } from '../../members/locale/catalog'
import { InlineElementText, type InlineElementTextProps } from './inline-element-text'

const messages = defineMessages({
  nested: 'No <0>more <1>than</1> {max}</0>\nrides',
  break: 'Stop<0/>now',
  plain: 'Stop\nnow',
  pairAndSingle: '<0>All</0> of <1/>it',
  named: '<0>{name}</0> rides with {other}',
})

const bold = <b key="b" />
const italic = <i key="i" />
const lineBreak = <br key="br" />

test.each<[string, InlineElementTextProps, string, number]>([
  ['nested tags', { id: messages.nested, values: { max: 3 }, components: [bold, italic] }, 'No <b>more <i>than</i> 3</b>rides', 0],
  ['a line break', { id: messages.break, components: [lineBreak] }, 'Stop<br>now', 0],
  ['no tags', { id: messages.plain }, 'Stop\nnow', 0],
  ['missing elements', { id: messages.pairAndSingle }, 'All of it', 2],
  ['an element without content', { id: messages.pairAndSingle, components: [lineBreak, lineBreak] }, 'All of <br>it', 1],
  [
    'elements and odd names as values',
    { id: messages.named, values: { name: '<0/>', other: <i>Ada</i> }, components: [bold] },
    '<b>&lt;0/&gt;</b> rides with <i>Ada</i>',
    0,
  ],
])('Text with %s', async (_, props, html, errors) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { container } = await render(<InlineElementText {...props} />)
  expect({ innerHTML: container.innerHTML, logCalls: log.mock.calls }).toEqual({
    innerHTML: html,
    logCalls: Array(errors).fill([expect.stringContaining('No element fits')]),
  })
  log.mockRestore()
})
