import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useState } from 'react'
import { displayLanguage, translate } from '../../../members/locale/catalog'
import { useElementRect } from '../element-size'
import { kitElement } from '../kit-element'
import { ScrollBox } from '../scroll-box'
import { Paragraph } from '../text'
import { colorPalette, fontFamily, paletteColorForMode } from '../tokens'
import { messages } from './messages'
import { TablePager } from './pager'
import { SortableTableHeader } from './sortable-header'

export interface TableColumn<Row> {
  id: string
  /** The heading's text before translation. */
  heading: string
  /**
   * A row's value in this column, by which rows are sorted, or null if it wasn't measured. Texts are sorted as people do: "Interval 2"
   * before "Interval 10".
   */
  value: (row: Row) => string | number | null
  /** Text of a row's cell in this column. Defaults to the value, or to "---" if that is 0 or null. */
  text?: (row: Row) => string
  /** Leaves out this column if no row has a value in it. */
  isOptional?: boolean
}

export interface TableProps<Row> {
  /** The columns from left to right. The first one stays visible while the others scroll sideways. */
  columns: readonly TableColumn<Row>[]
  /** The rows of the table. For a new array, the table goes back to its first page and its first order. */
  rows: readonly Row[]
  /** Id of the column by which rows are sorted at first. */
  sortedBy: string
  /** Accessible name of the table. */
  label: string
  isSelected: (row: Row) => boolean
  onSelect: (row: Row) => void
  /** Called with the row that is under the pointer or has the focus, or with null if there is none. */
  onPoint?: (row: Row | null) => void
}

const rowsPerPage = 10
/** Height in pixels of the bar below the table, which scrolls it sideways. */
const scrollBarHeight = 15

/** A table whose rows can be sorted, paged through and selected. */
export const Table = observer(function Table<Row>(props: TableProps<Row>) {
  const { columns, rows, sortedBy, label, isSelected, onSelect, onPoint } = props
  const first = { rows, page: 0, sortBy: sortedBy, isDescending: false }
  const [kept, setState] = useState(first)
  const state = kept.rows === rows ? kept : first
  const { page, sortBy, isDescending } = state
  const [table, setTable] = useState<HTMLElement | null>(null)
  const { height } = useElementRect(table)

  const shown = columns.filter((column) => !column.isOptional || rows.some(column.value))
  const sorted = sortRows(rows, shown.find(({ id }) => id === sortBy) ?? shown[0]!, isDescending)
  const pages = Math.ceil(rows.length / rowsPerPage)
  return (
    <>
      <ScrollBox level="secondary" style={{ height: height + scrollBarHeight }}>
        <Grid ref={setTable} role="grid" aria-label={label} onPointerLeave={() => onPoint?.(null)}>
          <thead>
            <tr>
              {shown.map(({ id, heading }) => (
                <SortableTableHeader
                  key={id}
                  text={translate(heading)}
                  order={id !== sortBy ? null : isDescending ? 'descending' : 'ascending'}
                  onSort={() => setState({ ...state, sortBy: id, isDescending: id === sortBy && !isDescending })}
                />
              ))}
            </tr>
          </thead>
          <tbody>
            {sorted.slice(page * rowsPerPage, (page + 1) * rowsPerPage).map((row, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the focus stays in the same place when rows are sorted.
              <TableRow key={place} row={row} isSelected={isSelected} onSelect={onSelect} onPoint={onPoint} columns={shown} />
            ))}
          </tbody>
        </Grid>
      </ScrollBox>
      {pages > 0 && (
        <Footer>
          <Paragraph level="small" tag="span">
            {translate(messages.viewing, { page: page + 1, pages })}
          </Paragraph>
          <TablePager currentPage={page} maxPages={pages} onPageChange={(next) => setState({ ...state, page: next })} />
        </Footer>
      )}
    </>
  )
})

type TableRowProps<Row> = Pick<TableProps<Row>, 'columns' | 'isSelected' | 'onSelect' | 'onPoint'> & { row: Row }

const TableRow = observer(function TableRow<Row>({ row, columns, isSelected, onSelect, onPoint }: TableRowProps<Row>) {
  const select = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    onSelect(row)
  }
  return (
    <BodyRow
      tabIndex={0}
      aria-selected={isSelected(row)}
      onClick={() => onSelect(row)}
      onKeyDown={select}
      onPointerEnter={() => onPoint?.(row)}
      onFocus={() => onPoint?.(row)}
      onBlur={() => onPoint?.(null)}
    >
      {columns.map((column) => (
        <td key={column.id}>{cellText(column, row)}</td>
      ))}
    </BodyRow>
  )
})

function cellText<Row>({ value, text }: TableColumn<Row>, row: Row): string {
  if (text) return text(row)
  const content = value(row)
  if (!content) return '---'
  return typeof content === 'number' ? content.toLocaleString(displayLanguage()) : content
}

/** Sorts the rows of a table by one column. Rows with the same value keep their order. */
function sortRows<Row>(rows: readonly Row[], { value }: TableColumn<Row>, isDescending: boolean): Row[] {
  const { compare } = new Intl.Collator(displayLanguage(), { numeric: true })
  const difference = (a: ReturnType<typeof value>, b: typeof a) =>
    typeof a === 'string' || typeof b === 'string' ? compare(`${a ?? ''}`, `${b ?? ''}`) : (a ?? 0) - (b ?? 0)
  return rows.toSorted((a, b) => (isDescending ? -1 : 1) * difference(value(a), value(b)))
}

/**
 * Padding of a table cell, with room for the arrow in the heading. With more padding, the eight columns of a ride's table wouldn't fit into
 * a side panel.
 */
const cell = { padding: 0, paddingInlineEnd: 10, textAlign: 'right', whiteSpace: 'nowrap' } as const

const Grid = kitElement('table')(({ theme: { mode } }) => {
  const surface = paletteColorForMode('white', 'grey2', mode)
  return {
    minWidth: '100%',
    borderCollapse: 'separate',
    borderSpacing: 0,
    background: surface,
    color: paletteColorForMode('grey3', 'grey12', mode),
    fontFamily,
    fontSize: 13,
    fontVariantNumeric: 'tabular-nums',
    '& th, & td': cell,
    '& tr > :first-of-type': {
      position: 'sticky',
      zIndex: 1,
      insetInlineStart: 0,
      paddingInlineStart: 8,
      background: 'inherit',
      textAlign: 'start',
    },
    '& tr': { background: surface },
  }
})

const BodyRow = kitElement('tr')(({ theme: { mode } }) => {
  const pointed = { background: paletteColorForMode('grey14', 'grey4', mode) }
  const ring = paletteColorForMode('grey1', 'grey15', mode)
  return {
    cursor: 'pointer',
    '& > td': { height: 32, borderTop: `1px solid ${paletteColorForMode('grey13', 'grey4', mode)}` },
    '&&:hover, &&:focus-visible': pointed,
    '&&[aria-selected="true"]': {
      background: paletteColorForMode('grey13', 'grey5', mode),
      color: paletteColorForMode('black', 'white', mode),
      '& > :first-of-type': { boxShadow: `inset 3px 0 ${colorPalette.red}` },
    },
    // The cells draw the focus ring of their row, as the first cell would cover a ring around the row.
    '&:focus-visible': { outline: 'none', '&& > td': { boxShadow: `inset 0 2px ${ring}, inset 0 -2px ${ring}` } },
  }
})

const Footer = kitElement('div')({ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: 8 })
