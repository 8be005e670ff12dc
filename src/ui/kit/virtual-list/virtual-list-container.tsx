import { bisectRight } from 'd3-array'
import { runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import {
  type ComponentPropsWithRef,
  type ReactNode,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { throttled } from '../../../core/throttle'
import { clamp } from '../../../domain/helpers/numbers'
import { fadeIn } from '../buttons'
import { useResizeCallback } from '../element-size'
import { insideRing } from '../focus'
import { kitElement } from '../kit-element'
import { LoadingSpinner } from '../spinner'
import { paletteColorForMode } from '../tokens'
import type { VirtualListDataSource } from './virtual-list-data-source'

export interface VirtualListItem<Item> {
  item: Item
  index: number
  availableChildWidth: number
  listDataSource: VirtualListDataSource<Item>
}

export interface VirtualListContainerProps<Item> {
  dataSource: VirtualListDataSource<Item>
  /** Height of a list item in pixels. If heights differ, this is the estimate for items that haven't been rendered yet. */
  itemHeight: number
  /** True if items differ in height. The list measures them, unless `dynamicItemHeightProp` names the property with their height. */
  dynamicItemHeight?: boolean
  dynamicItemHeightProp?: keyof Item
  /** How many items the list renders beyond each end of its visible part. */
  additionalBefore?: number
  additionalAfter?: number
  /** Index of the item that is at the top of the list at first. */
  defaultFirstVisibleIndex?: number
  /** How far the list is scrolled at first, in pixels. Takes precedence over `defaultFirstVisibleIndex`. */
  initialScrollPosition?: number
  /** Height in pixels of an element that covers the top of the list. */
  topVisibilityOffset?: number
  /** Content shown until the list knows its size. */
  placeholder?: ReactNode
  placeholderContainerProps?: ComponentPropsWithRef<'div'>
  /** Content above and below the items, which scrolls with them. */
  topContent?: () => ReactNode
  bottomContent?: () => ReactNode
  /** Called when the list has rendered its first items. */
  doneInitializing?: (scrollElement: HTMLElement) => void
  className?: string
  children: (item: VirtualListItem<Item>) => ReactNode
}

/** A list of any length, which renders only the visible items. */
export const VirtualListContainer = observer(<Item,>(props: VirtualListContainerProps<Item>) => {
  const { dataSource, additionalBefore = 1, additionalAfter = 1, topVisibilityOffset = 0, topContent, bottomContent, className } = props
  const { items, firstVisibleIndex, lastVisibleIndex } = dataSource
  const [scrollArea, setScrollArea] = useState<HTMLElement | null>(null)
  const [list, setList] = useState<HTMLElement | null>(null)
  const { offsets, isMeasured, measure } = useOffsets(props)
  const isPlaced = firstVisibleIndex >= 0 || items.length === 0

  const place = useEffectEvent(() => {
    if (!scrollArea?.clientHeight || !list) return
    const top = scrollArea.scrollTop - list.offsetTop
    const indexAt = (y: number) => clamp(bisectRight(offsets, y) - 1, 0, items.length - 1)
    runInAction(() => {
      dataSource.firstVisibleIndex = indexAt(top + topVisibilityOffset)
      dataSource.lastVisibleIndex = indexAt(top + scrollArea.clientHeight - 1)
    })
  })
  const hasStarted = useRef(false)
  const start = useEffectEvent(() => {
    if (hasStarted.current || !scrollArea?.clientHeight || !list) return
    const { initialScrollPosition = 0, defaultFirstVisibleIndex = 0, doneInitializing } = props
    const firstItem = list.offsetTop + (offsets[defaultFirstVisibleIndex] ?? 0) - topVisibilityOffset
    const position = initialScrollPosition || (defaultFirstVisibleIndex && firstItem)
    // A list that begins at its top isn't scrolled here, as the member may have scrolled already in the content above the items.
    if (position) scrollArea.scrollTop = position
    // Items that have just been measured can move the item at which the list begins, so the list tries again after the next render.
    if (!isPlaced || !isMeasured()) return
    hasStarted.current = true
    doneInitializing?.(scrollArea)
  })
  // Runs after each render, as items of the list may have come, gone or changed their height.
  useLayoutEffect(() => {
    start()
    place()
  })
  useResizeCallback(scrollArea, () => place())
  useResizeCallback(list, () => place())
  useEffect(() => {
    const follow = throttled(() => place(), 16)
    scrollArea?.addEventListener('scroll', follow)
    return () => {
      scrollArea?.removeEventListener('scroll', follow)
      follow.cancel()
    }
  }, [scrollArea])
  useEffect(() => () => void runInAction(() => (dataSource.firstVisibleIndex = dataSource.lastVisibleIndex = -1)), [dataSource])

  const first = Math.max(0, firstVisibleIndex - additionalBefore)
  const shown = isPlaced ? items.slice(first, lastVisibleIndex + additionalAfter + 1) : []
  const heightOf = (from: number, to: number) => (offsets[to] ?? 0) - (offsets[from] ?? 0)
  return (
    <Container className={className}>
      <ScrollArea ref={setScrollArea} data-testid="scrollBox">
        {topContent?.()}
        <div ref={setList}>
          <Space style={{ height: heightOf(0, first) }} />
          {shown.map((item, at) => (
            <Row
              key={dataSource.getId(item)}
              id={dataSource.getId(item)}
              height={measure ? undefined : heightOf(first + at, first + at + 1)}
              measure={measure}
            >
              {props.children({ item, index: first + at, availableChildWidth: list?.clientWidth ?? 0, listDataSource: dataSource })}
            </Row>
          ))}
          <Space style={{ height: heightOf(first + shown.length, items.length) }} />
        </div>
        {bottomContent?.()}
      </ScrollArea>
      {!isPlaced && <Placeholder {...props.placeholderContainerProps}>{props.placeholder ?? <LoadingSpinner />}</Placeholder>}
    </Container>
  )
})

/** Positions of the list's items, in pixels from the top of the first one. The last entry is the height of the whole list. */
function useOffsets<Item>({ dataSource, itemHeight, dynamicItemHeight, dynamicItemHeightProp }: VirtualListContainerProps<Item>) {
  const [heights] = useState(() => new Map<string | number, number>())
  const measured = useRef(0)
  const [drawn, redraw] = useState(0)
  const measure = useCallback(
    (id: string | number, height: number) => {
      if (heights.get(id) === height) return
      heights.set(id, height)
      redraw(++measured.current)
    },
    [heights],
  )
  const heightOf = (item: Item) => {
    if (!dynamicItemHeight) return itemHeight
    return dynamicItemHeightProp ? Number(item[dynamicItemHeightProp]) : heights.get(dataSource.getId(item)) || itemHeight
  }
  let end = 0
  return {
    offsets: [0, ...dataSource.items.map((item) => (end += heightOf(item)))],
    isMeasured: () => drawn === measured.current,
    measure: dynamicItemHeight && !dynamicItemHeightProp ? measure : undefined,
  }
}

interface RowProps {
  id: string | number
  /**
   * Height of the list item in pixels, if it's known. A row of another height would move the rows below it, and the list would never
   * settle.
   */
  height?: number
  measure?: (id: string | number, height: number) => void
  children: ReactNode
}

function Row({ id, height, measure, children }: RowProps) {
  const watch = useCallback(
    (row: HTMLElement | null) => {
      if (!row || !measure) return
      const tell = () => measure(id, row.getBoundingClientRect().height)
      // Measures the item at once, so that the list's first frame is right.
      tell()
      const observer = new ResizeObserver(tell)
      observer.observe(row)
      return () => observer.disconnect()
    },
    [id, measure],
  )
  return (
    <RowBox ref={watch} style={{ height }}>
      {children}
    </RowBox>
  )
}

const Container = kitElement('div')({ position: 'relative', flex: 1, height: '100%', overflow: 'hidden' })

const ScrollArea = kitElement('div')(({ theme: { mode } }) => ({
  position: 'relative',
  width: '100%',
  height: '100%',
  overflow: 'hidden auto',
  '&:focus-visible': insideRing(mode),
  '&::-webkit-scrollbar': { width: 14 },
  '&::-webkit-scrollbar-thumb': {
    border: '3px solid transparent',
    borderRadius: 7,
    background: `${paletteColorForMode('grey10', 'grey6', mode)} content-box`,
  },
}))

/** Rows of a list must change their height at once. Under reduced motion, they would otherwise get the short transition of all elements. */
const still = { transition: 'none' }

// Empty space in place of items that aren't rendered. Browsers keep a visible item in its place while items above it change, and must not
// take this space for such an item.
const Space = kitElement('div')(still, { overflowAnchor: 'none' })

/** A row of the list, as high as its item with the item's margins. */
const RowBox = kitElement('div')(still, { display: 'flow-root' })

const Placeholder = kitElement('div')(({ theme: { mode } }) => ({
  position: 'absolute',
  inset: 0,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  background: paletteColorForMode('white', 'grey2', mode),
  animation: `${fadeIn} 200ms`,
}))
