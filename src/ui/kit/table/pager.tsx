/*
 * Draws the row of page buttons below a table and works out which page numbers get one. The
 * component holds no state: a click passes the wanted page to `onPageChange`, and the row changes
 * once the caller hands back a new `currentPage`. Pages are counted from 0 in the props but from 1
 * in `pagerEntries` and on the buttons, so the component adds 1 on the way in and subtracts it
 * again on a click.
 */
import { range } from 'd3-array'
import { observer } from 'mobx-react-lite'
import { translate } from '../../../members/locale/catalog'
import { disabledLook, UnstyledButton } from '../buttons'
import { focusVisibleRing } from '../focus'
import { ChevronLeftIcon, ChevronRightIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { colorPalette, fontFamily, paletteColorForMode } from '../tokens'
import { messages } from './messages'

interface TablePagerProps {
  /** Index of the current page, from 0. */
  currentPage: number
  /**
   * Number of pages, not the index of the last one. With 2 pages, the next button is disabled at
   * index 1, since 1 + 1 >= 2.
   */
  maxPages: number
  /**
   * Receives an index from 0: a click on the button "3" passes 2.
   */
  onPageChange: (page: number) => void
}

/** Buttons for the pages of a table. */
export const TablePager = observer(({ currentPage, maxPages, onPageChange }: TablePagerProps) => (
  <Pages>
    <Page aria-label={translate(messages.previousPage)} disabled={currentPage === 0} onClick={() => onPageChange(currentPage - 1)}>
      <ChevronLeftIcon size={12} />
    </Page>
    {pagerEntries(currentPage + 1, maxPages).map((page, place) =>
      page === null ? (
        // biome-ignore lint/suspicious/noArrayIndexKey: a gap has no other key.
        <Gap key={`gap ${place}`}>...</Gap>
      ) : page === currentPage + 1 ? (
        <Current key={page} aria-current="page">
          {page}
        </Current>
      ) : (
        <Page key={page} onClick={() => onPageChange(page - 1)}>
          {page}
        </Page>
      ),
    )}
    <Page aria-label={translate(messages.nextPage)} disabled={currentPage + 1 >= maxPages} onClick={() => onPageChange(currentPage + 1)}>
      <ChevronRightIcon size={12} />
    </Page>
  </Pages>
))

/** The page numbers for which a table has buttons, from 1. Null stands for a gap between them. */
export function pagerEntries(current: number, count: number): (number | null)[] {
  // The end of `range` is exclusive, hence the + 1: a count of 4 gives 1 2 3 4, and a count of 0
  // gives no entries.
  if (count < 5) return range(1, count + 1)
  // Near the start there is one gap, before the last page. At least 1 to 3 are listed, and the
  // page after the current one too: page 1 of 10 gives 1 2 3 … 10, page 3 gives 1 2 3 4 … 10.
  if (current <= 3) return [...range(1, Math.max(3, current + 1) + 1), null, count]
  // The mirror image for the end: page 8 of 10 starts at min(8, 7) = 7, and page 10 at min(8, 9) =
  // 8, so that at least the last three pages are listed.
  if (current >= count - 2) return [1, null, ...range(Math.min(count - 2, current - 1), count + 1)]
  // Reached only if 4 <= current <= count - 3, so the neighbours never repeat page 1 or the last
  // page, and the numbers stay unique as React keys.
  return [1, null, current - 1, current, current + 1, null, count]
}

/**
 * Shared by gaps, the current page and buttons, so that they line up. As a minimum, the width lets
 * longer numbers widen their box.
 */
const square = { display: 'grid', placeItems: 'center', boxSizing: 'border-box', minWidth: 28, height: 28 } as const

const Pages = kitElement('div')(({ theme: { mode } }) => ({
  display: 'flex',
  gap: 2,
  color: paletteColorForMode('grey7', 'grey10', mode),
  fontFamily,
  fontSize: 14,
  fontVariantNumeric: 'tabular-nums',
}))
const Gap = kitElement('span')(square)
const Current = kitElement('span')(square, ({ theme: { mode } }) => ({
  border: `1px solid ${colorPalette.red}`,
  color: paletteColorForMode('black', 'white', mode),
  fontWeight: 600,
}))
const Page = kitElement(UnstyledButton)(
  { ...square, background: 'none', color: 'inherit', fontFamily: 'inherit' },
  ({ theme: { mode } }) => ({ '&:hover:enabled': { color: paletteColorForMode('black', 'white', mode) } }),
  disabledLook,
  focusVisibleRing,
)
