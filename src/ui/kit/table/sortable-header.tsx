import { UnstyledButton } from '../buttons'
import { focusVisibleRing } from '../focus'
import { ChevronDownIcon } from '../icons/icons'
import { kitElement } from '../kit-element'
import { paletteColorForMode } from '../tokens'

interface SortableTableHeaderProps {
  text: string
  /** The direction in which this column sorts the table, or null while another column does. */
  order: 'ascending' | 'descending' | null
  onSort: () => void
}

/** The heading of a column. A click sorts the table by it, and another click reverses the order. */
export const SortableTableHeader = ({ text, order, onSort }: SortableTableHeaderProps) => (
  <th scope="col" aria-sort={order ?? 'none'}>
    <Heading isSorted={order !== null} isTurned={order === 'descending'} onClick={onSort}>
      {text}
      <ChevronDownIcon size={10} color={order ? 'red4' : undefined} />
    </Heading>
  </th>
)

const Heading = kitElement(UnstyledButton, 'isSorted', 'isTurned')<{ isSorted: boolean; isTurned: boolean }>(
  { position: 'relative', height: 34, background: 'none', fontFamily: 'inherit', fontWeight: 600 },
  ({ isSorted, isTurned, theme: { mode } }) => {
    const bright = paletteColorForMode('black', 'white', mode)
    return {
      color: isSorted ? bright : paletteColorForMode('grey7', 'grey10', mode),
      transition: 'color 200ms ease-out',
      // The arrow that shows the direction of sorting. It stands beside the heading's text, so that the text stays above the column's
      // numbers.
      '& svg': {
        position: 'absolute',
        top: 12,
        insetInlineStart: '100%',
        rotate: isTurned ? '180deg' : '0deg',
        opacity: isSorted ? 1 : 0,
        transition: 'rotate 200ms ease-out, opacity 200ms ease-out',
      },
      '&:hover, &:focus-visible': { color: bright, '& svg': { opacity: 1 } },
    }
  },
  focusVisibleRing,
)
