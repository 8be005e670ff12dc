/*
 * Renders the table with laps and checks sorting, paging, keyboard use and missing values by what
 * ends up on the page. The laps are built so that their original order is the reverse of their
 * order by name or by power, which makes an unsorted table fail. The last test calls
 * `pagerEntries` directly, without rendering.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { renderScene } from '../gallery/render-scene'
import { pagerEntries } from './pager'
import { Table, type TableColumn } from './table'

interface Lap {
  name: string
  power: number | null
  heartRate: number | null
}

/**
 * Only the heart rate is optional, so the power column stays even where all its cells show a dash.
 */
const columns: TableColumn<Lap>[] = [
  { id: 'name', heading: 'Title', value: ({ name }) => name },
  { id: 'power', heading: 'Power', value: ({ power }) => power },
  { id: 'heartRate', heading: 'HR', value: ({ heartRate }) => heartRate, isOptional: true },
]
/**
 * Names count down and power falls with them: 3 laps are "Interval 3" with 1000, "Interval 2" with
 * 999 and "Interval 1" with 998. Fields in `others` replace those of every lap.
 */
const lapsOf = (count: number, others: Partial<Lap> = {}) =>
  Array.from({ length: count }, (_, at): Lap => ({ name: `Interval ${count - at}`, power: 1000 - at, heartRate: null, ...others }))

/**
 * Selection is fixed to "Interval 2" and doesn't follow `onSelect`, as the table leaves that to
 * its caller. `names` and `headings` are functions because the page has to be read again after
 * each click.
 */
async function showTable(rows: Lap[]) {
  const onSelect = vi.fn()
  const onPoint = vi.fn()
  const table = (shown: Lap[]) => () => (
    <Table
      columns={columns}
      rows={shown}
      onSelect={onSelect}
      onPoint={onPoint}
      sortedBy="name"
      label="Laps"
      isSelected={({ name }) => name === 'Interval 2'}
    />
  )
  const screen = await renderScene(table(rows))
  const texts = (selector: string) => [...screen.container.querySelectorAll(selector)].map(({ textContent }) => textContent)
  return { ...screen, onSelect, onPoint, names: () => texts('td:first-child'), headings: () => texts('th'), texts }
}

test('Sorting applies to all rows, not only to those of a page', async () => {
  const { getByRole, getByText, names } = await showTable(lapsOf(12))
  // Ten rows fill the first page. "Interval 10" comes after "Interval 9", which holds only for a
  // numeric comparison of names.
  expect(names()).toEqual(Array.from({ length: 10 }, (_, at) => `Interval ${at + 1}`))
  await getByRole('button', { name: '2', exact: true }).click()
  expect(names()).toEqual(['Interval 11', 'Interval 12'])
  await expect.element(getByText('Viewing 2 of 2')).toBeVisible()
  await expect.element(getByRole('button', { name: 'Next Page' })).toBeDisabled()
  await getByRole('button', { name: 'Title' }).click()
  // The table was already sorted by name, so the click reverses it: 12 to 3 fill the first page,
  // and 2 and 1 are left for the second, which stays open.
  expect(names()).toEqual(['Interval 2', 'Interval 1'])
  await getByRole('button', { name: 'Power' }).click()
  // Another column starts in ascending order, even after a descending one. The lowest powers
  // belong to the lowest interval numbers, so the second page ends with 11 and 12.
  expect(names()).toEqual(['Interval 11', 'Interval 12'])
  await expect.element(getByRole('columnheader', { name: 'Power' })).toHaveAttribute('aria-sort', 'ascending')
})

test('The keyboard reaches headings and rows; a focused row counts as pointed at, and Enter selects it', async () => {
  const rows = lapsOf(3)
  const { onSelect, onPoint, getByRole } = await showTable(rows)
  // Two steps lead past "Title" to "Power". No lap has a heart rate, so that heading is missing
  // and the next step reaches the first row.
  await userEvent.tab()
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await expect.element(getByRole('columnheader', { name: 'Power' })).toHaveAttribute('aria-sort', 'ascending')
  await userEvent.tab()
  // Sorted by ascending power, the first row is the lap with 998, which is the last one in `rows`.
  expect(onPoint).toHaveBeenLastCalledWith(rows[2])
  await userEvent.keyboard('{Enter}')
  // Exactly one call: the Enter that sorted by power selected no row.
  expect(onSelect.mock.calls).toEqual([[rows[2]]])
  await expect.element(getByRole('row', { selected: true })).toHaveTextContent('Interval 2')
})

test('A missing value has a dash, an optional column without values is left out, and an empty table has no pages', async () => {
  // The eleventh lap is on the second page, so the last row shown is "Interval 10". A power of 0
  // counts as missing.
  expect((await showTable(lapsOf(11, { power: 0 }))).texts('tr:last-child td')).toEqual(['Interval 10', '---'])
  // A single lap with a heart rate is enough to keep the column for all twelve.
  expect((await showTable([...lapsOf(11), ...lapsOf(1, { heartRate: 150 })])).headings()).toEqual(['Title', 'Power', 'HR'])
  const { container } = await showTable([])
  // The whole text is compared, so neither "Viewing" nor a page button may appear.
  expect(container.textContent).toBe('TitlePower')
})

test.each([
  [1, 4, '1 2 3 4'],
  [1, 10, '1 2 3 … 10'],
  [3, 10, '1 2 3 4 … 10'],
  [5, 10, '1 … 4 5 6 … 10'],
  [8, 10, '1 … 7 8 9 10'],
  [10, 10, '1 … 8 9 10'],
  [3, 5, '1 2 3 4 … 5'],
])('Page %i of %i', (current, count, entries) => {
  // Joins the entries into one string, with "…" in place of null, so that a case reads like the
  // row of buttons.
  expect(
    pagerEntries(current, count)
      .map((page) => page ?? '…')
      .join(' '),
  ).toBe(entries)
})
