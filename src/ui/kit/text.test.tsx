/*
 * Checks the text components in a rendered page, mostly by computed styles and sizes, so that the
 * tokens and the way styles are combined are tested too. Nearly every test goes through `first`,
 * which renders a node in a theme mode and returns its outermost element.
 */
import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { renderScene } from './gallery/render-scene'
import { Heading, HorizontalRule, Label, LineClamp, Paragraph } from './text'
import { ThemeMode } from './tokens'

/**
 * Renders `shown` and returns the first element within `main`, with its computed style. Whatever a
 * test wants to measure must therefore be that element or lie inside it.
 */
const first = async (shown: ReactNode, mode?: ThemeMode) => {
  const { container } = await renderScene(() => shown, { mode })
  const element = container.querySelector('main')?.firstElementChild as HTMLElement
  return { element, style: getComputedStyle(element) }
}

// The element and the size are chosen separately. Level 7 becomes an H6, as HTML has no further
// level, but keeps its own 16px; a `tag` changes the element and leaves the size at that of the
// level. The level may also be a string.
test.each<[string, ReactNode, string, string]>([
  ['level 3', <Heading key="" level={3} />, 'H3', '30px'],
  ['level 7', <Heading key="" level="7" />, 'H6', '16px'],
  ['level 2 as a paragraph', <Heading key="" level={2} tag="p" />, 'P', '40px'],
  ['no level', <Heading key="" />, 'H1', '60px'],
])('A heading of %s has the right element and size', async (_, heading, tag, size) => {
  const { element, style } = await first(heading)
  expect({ tagName: element.tagName, fontSize: style.fontSize }).toEqual({ tagName: tag, fontSize: size })
})

// The last case passes both `temp` and a colour: the marker's colour has to win over red.
test.each<[string, ReactNode, ThemeMode, string]>([
  ['its own', <Paragraph key="" color="red" />, ThemeMode.Light, 'rgb(218, 41, 28)'],
  ["the light mode's", <Paragraph key="" />, ThemeMode.Light, 'rgb(29, 29, 29)'],
  ["the dark mode's", <Label key="" />, ThemeMode.Dark, 'rgb(250, 250, 250)'],
  ['that of provisional texts', <Heading key="" temp color="red" />, ThemeMode.Dark, 'rgb(255, 0, 255)'],
])('A text has %s colour', async (_, text, mode, color) => {
  expect((await first(text, mode)).style.color).toBe(color)
})

test('Only valid HTML attributes reach the page', async () => {
  const { element } = await first(<Paragraph level="small" weight="bold" color="red" noMargin temp data-testid="a" aria-label="b" />)
  // `class` comes from the styles. The names are sorted, so the order in which attributes are set
  // doesn't matter.
  expect(element.getAttributeNames().sort()).toEqual(['aria-label', 'class', 'data-testid'])
})

test('A label names its field, and no other text can', async () => {
  const { element } = await first(<Paragraph tag="label" htmlFor="field" />)
  expect((element as HTMLLabelElement).htmlFor).toBe('field')
  // Without a `tag`, a paragraph is a `p`. The error is thrown while rendering and arrives here as
  // a rejected promise.
  await expect(first(<Paragraph htmlFor="field" />)).rejects.toThrow('htmlFor can only be used with label tag')
})

test('A text that is cut off shows in full as a tooltip', async () => {
  const { element, style } = await first(
    <LineClamp lines={2} title="">
      Sweet<b>Spot</b>
      {3}
    </LineClamp>,
  )
  // An empty title counts as none, so the tooltip is gathered from the children: "Sweet" and the
  // text inside `b`. The number 3 is neither a string nor an element and adds nothing. The clamp
  // of 2 arrives through a CSS variable.
  expect({ title: element.title, webkitLineClamp: style.webkitLineClamp }).toEqual({ title: 'SweetSpot', webkitLineClamp: '2' })
})

// A thickness or size of 0 counts as not given: the rule is 1 pixel thick and as wide as the 952
// pixels around it. A vertical rule swaps the two, so a size of 40 is its height.
test.each([
  [{ thickness: 0, size: 0 }, 952, 1],
  [{ thickness: 3 }, 952, 3],
  [{ isVertical: true, size: 40 }, 1, 40],
])('A rule of %o measures %i by %i', async (props, width, height) => {
  const { element } = await first(
    <div style={{ width: 952 }}>
      <HorizontalRule {...props} />
    </div>,
  )
  // Here `first` returns the surrounding `div`, so the rule is its child.
  const rect = element.firstElementChild?.getBoundingClientRect()
  expect({ width: rect?.width, height: rect?.height }).toEqual({ width, height })
})
