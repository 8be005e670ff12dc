/*
 * Draws a list of tabs of which the caller keeps the selected one. Clicks and keys both end in
 * `onSelect`; keys also move the focus, and which tab they lead to is decided by `entryByKey`. The
 * red line is a single pseudo-element of the row, tied by CSS anchor positioning to whichever tab
 * has `aria-selected`, so it needs no measuring in script.
 */
import type { ReactNode } from 'react'
import { UnstyledButton } from './buttons'
import { focusVisibleRing, insideRing } from './focus'
import { kitElement } from './kit-element'
import { entryByKey } from './list-keys'
import { oneLine } from './text'
import { colorPalette, defaultTextColor, fontFamily, paletteColorForMode, typographyScale } from './tokens'

export interface TabsProps<Value> {
  /** Accessible name of the tabs. */
  'aria-label': string
  /**
   * Values must be unique, as they are React keys and identify the selected tab.
   */
  tabs: readonly { value: Value; label: ReactNode; testId?: string }[]
  /**
   * Should be the value of one of the tabs. Otherwise every tab has a `tabIndex` of -1, and the
   * Tab key can't reach the list.
   */
  selected: Value
  onSelect: (value: Value) => void
  /** Places the tabs one below the other. */
  isVertical?: boolean
}

/** A row of tabs. A red line slides to the selected one. */
export const Tabs = <Value extends string | number>({ tabs, selected, onSelect, isVertical = false, ...props }: TabsProps<Value>) => (
  <TabRow
    role="tablist"
    aria-orientation={isVertical ? 'vertical' : undefined}
    isVertical={isVertical}
    onKeyDown={(event) => {
      // Counts from the selected tab, which is also the only one that the Tab key reaches.
      const next = entryByKey(
        event.key,
        tabs.findIndex(({ value }) => value === selected),
        tabs.length,
      )
      // Undefined means that the key doesn't move between tabs. It returns before
      // `preventDefault`, so such a key keeps its usual effect.
      if (next === undefined) return
      event.preventDefault()
      // Selects at once, without waiting for Enter. The focus then has to be moved by hand, and
      // `children[next]` is the right element only while the tabs are the row's direct children,
      // in the order of `tabs`.
      onSelect(tabs[next]!.value)
      ;(event.currentTarget.children[next] as HTMLElement).focus()
    }}
    {...props}
  >
    {tabs.map(({ value, label, testId }) => (
      <Tab
        key={value}
        type="button"
        role="tab"
        data-testid={testId}
        aria-selected={value === selected}
        tabIndex={value === selected ? 0 : -1}
        onClick={() => onSelect(value)}
      >
        {label}
      </Tab>
    ))}
  </TabRow>
)

/**
 * `anchorScope` limits the anchor's name to this row, so that several lists of tabs on a page
 * don't attach their lines to each other's tabs. A vertical line is 24 pixels high and starts 12
 * above the tab's centre: for a tab from 44 to 88, it reaches from 54 to 78.
 */
const TabRow = kitElement('div')<{ isVertical: boolean }>(({ isVertical, theme }) => ({
  position: 'relative',
  display: 'flex',
  minWidth: 0,
  height: '100%',
  anchorScope: '--selected-tab',
  '&::after': {
    content: '""',
    position: 'absolute',
    positionAnchor: '--selected-tab',
    background: colorPalette.red,
    transition: 'top 200ms ease-out, left 200ms ease-out, width 200ms ease-out',
    ...(isVertical
      ? { top: 'calc(anchor(center) - 12px)', insetInlineStart: 0, width: 4, height: 24 }
      : { bottom: 0, left: 'anchor(left)', width: 'anchor-size(width)', height: 2 }),
  },
  ...(isVertical
    ? {
        flexDirection: 'column',
        '& > button': { paddingInline: '24px 16px', textAlign: 'start', whiteSpace: 'normal', '&:focus-visible': insideRing(theme.mode) },
      }
    : { gap: 32 }),
}))

/**
 * The selected tab alone carries the anchor's name. When the selection changes, the name moves to
 * another tab, and the row's transitions make the line slide there.
 */
const Tab = kitElement(UnstyledButton)(focusVisibleRing, oneLine, typographyScale.heading[8], ({ theme: { mode } }) => ({
  minHeight: 44,
  background: 'transparent',
  color: paletteColorForMode('grey6', 'grey10', mode),
  fontFamily,
  '&:hover, &[aria-selected="true"]': { color: colorPalette[defaultTextColor(mode)] },
  '&[aria-selected="true"]': { anchorName: '--selected-tab' },
}))
