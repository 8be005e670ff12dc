import type { ReactNode } from 'react'
import { UnstyledButton } from './buttons'
import { focusVisibleRing } from './focus'
import { kitElement } from './kit-element'
import { entryByKey } from './list-keys'
import { oneLine } from './text'
import { colorPalette, defaultTextColor, fontFamily, paletteColorForMode, typographyScale } from './tokens'

export interface TabsProps<Value> {
  /** Names the row. */
  'aria-label': string
  tabs: readonly { value: Value; label: ReactNode }[]
  selected: Value
  onSelect: (value: Value) => void
}

/** Ways to look at something, side by side. A line under the chosen one slides along. */
export const Tabs = <Value extends string | number>({ tabs, selected, onSelect, ...props }: TabsProps<Value>) => (
  <TabRow
    role="tablist"
    onKeyDown={(event) => {
      const next = entryByKey(
        event.key,
        tabs.findIndex(({ value }) => value === selected),
        tabs.length,
      )
      if (next === undefined) return
      event.preventDefault()
      onSelect(tabs[next]!.value)
      ;(event.currentTarget.children[next] as HTMLElement).focus()
    }}
    {...props}
  >
    {tabs.map(({ value, label }) => (
      <Tab
        key={value}
        type="button"
        role="tab"
        aria-selected={value === selected}
        tabIndex={value === selected ? 0 : -1}
        onClick={() => onSelect(value)}
      >
        {label}
      </Tab>
    ))}
  </TabRow>
)

const TabRow = kitElement('div')({
  position: 'relative',
  display: 'flex',
  gap: 32,
  minWidth: 0,
  height: '100%',
  anchorScope: '--selected-tab',
  '&::after': {
    content: '""',
    position: 'absolute',
    positionAnchor: '--selected-tab',
    bottom: 0,
    left: 'anchor(left)',
    width: 'anchor-size(width)',
    height: 2,
    background: colorPalette.red,
    transition: 'left 200ms ease-out, width 200ms ease-out',
  },
})

const Tab = kitElement(UnstyledButton)(focusVisibleRing, oneLine, typographyScale.heading[8], ({ theme: { mode } }) => ({
  minHeight: 44,
  background: 'transparent',
  color: paletteColorForMode('grey6', 'grey10', mode),
  fontFamily,
  '&:hover, &[aria-selected="true"]': { color: colorPalette[defaultTextColor(mode)] },
  '&[aria-selected="true"]': { anchorName: '--selected-tab' },
}))
