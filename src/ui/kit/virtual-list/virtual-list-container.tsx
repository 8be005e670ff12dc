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
  /** In pixels. With dynamic heights, the guess for items that haven't been drawn yet. */
  itemHeight: number
  /** Items differ in height. The list measures them, unless a property of theirs holds the height. */
  dynamicItemHeight?: boolean
  dynamicItemHeightProp?: keyof Item
  /** How many items are drawn beyond each end of the window. */
  additionalBefore?: number
  additionalAfter?: number
  /** Where the list starts. */
  defaultFirstVisibleIndex?: number
  /** In pixels; counts before `defaultFirstVisibleIndex`. */
  initialScrollPosition?: number
  /** Pixels that something covers at the top. */
  topVisibilityOffset?: number
  /** Shown until the list has its size. */
  placeholder?: ReactNode
  placeholderContainerProps?: ComponentPropsWithRef<'div'>
  /** Scroll with the items. */
  topContent?: () => ReactNode
  bottomContent?: () => ReactNode
  /** The items are there. */
  doneInitializing?: (scrollElement: HTMLElement) => void
  className?: string
  children: (item: VirtualListItem<Item>) => ReactNode
}

/** A list of any length, of which only the items in the window are drawn. */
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
    // A reader of what stands above the list may have moved already.
    if (position) scrollArea.scrollTop = position
    // Items that have just been measured move the first one.
    if (!isPlaced || !isMeasured()) return
    hasStarted.current = true
    doneInitializing?.(scrollArea)
  })
  // Also when items came or went, or have another height.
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

/** Where each item begins, counted from the first one. The last entry is the height of all. */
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
  /** Where it's known. A row of another height would move the rest, and the list would never settle. */
  height?: number
  measure?: (id: string | number, height: number) => void
  children: ReactNode
}

function Row({ id, height, measure, children }: RowProps) {
  const watch = useCallback(
    (row: HTMLElement | null) => {
      if (!row || !measure) return
      const tell = () => measure(id, row.getBoundingClientRect().height)
      // At once, so that the first picture is right.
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

/** Heights count at once. For readers who want less motion, all else has a short transition. */
const still = { transition: 'none' }

// The browser keeps an item in its place while those above it change. It can't do so with what only fills the room.
const Space = kitElement('div')(still, { overflowAnchor: 'none' })

/** As high as the item with its margins. */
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
