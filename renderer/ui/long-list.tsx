// A list of any length inside something that scrolls. On the page are the rows in view, the one with the keyboard's
// focus and those with selected text; empty blocks keep the space of the others. All of it stands in the page's own
// flow: a row that turns out taller than expected then moves nothing that the user is looking at.

import {
  Fragment,
  type ReactNode,
  type Ref,
  type RefObject,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { rowsToDraw, sumOf } from './rows-to-draw.ts'

/** Less than what is drawn beyond the view. */
const REDRAW_AFTER_PX = 100

export interface LongListHandle {
  /** Scrolls to a row, wherever it is. */
  reveal(index: number, block: ScrollLogicalPosition): void
}

interface LongListProps<Item> {
  items: readonly Item[]
  /** Names a row for as long as its height depends on nothing else. */
  keyOf: (item: Item, index: number) => string
  /** About how high a row is, in pixels. */
  rowHeight: number
  /** What scrolls; the rows stand somewhere in it. */
  scroller: RefObject<HTMLElement | null>
  /** Draws the last rows first, for a view that begins at the end. */
  startsAtEnd?: boolean
  /** A "ul" tells screen readers how many rows there are. */
  as?: 'div' | 'ul'
  /** Draws what is in a row. Space around it has to be padding: a margin would not be measured. */
  children: (item: Item, index: number) => ReactNode
  ref?: Ref<LongListHandle>
}

export function LongList<Item>({
  items,
  keyOf,
  rowHeight,
  scroller,
  startsAtEnd = false,
  as: List = 'div',
  children,
  ref,
}: LongListProps<Item>) {
  const list = useRef<HTMLDivElement & HTMLUListElement>(null)
  const [measured] = useState(() => new Map<string, number>())
  const [, setMeasured] = useState(0)
  const [view, setView] = useState({
    top: startsAtEnd ? Number.POSITIVE_INFINITY : 0,
    height: 0,
    width: 0,
    held: new Set() as ReadonlySet<string>,
  })
  const heights = useMemo(() => {
    if (measured.size === 0) return new Float64Array(items.length).fill(rowHeight)
    return Float64Array.from(items, (item, index) => measured.get(keyOf(item, index)) ?? rowHeight)
  }, [items, keyOf, rowHeight, measured])
  const held = useMemo(() => placesOf(view.held, items, keyOf), [view.held, items, keyOf])
  const { rows, gap } = rowsToDraw(heights, view, held)

  useEffect(() => {
    const area = scroller.current!
    const look = () => {
      const top = area.getBoundingClientRect().top - list.current!.getBoundingClientRect().top
      const { clientHeight: height, clientWidth: width } = area
      setView((last) => {
        const isSameSize = height === last.height && width === last.width
        const isNear = isSameSize && Math.abs(top - last.top) < REDRAW_AFTER_PX
        return isNear ? last : { top, height, width, held: keysInUse(list.current!) }
      })
    }
    const resizes = new ResizeObserver(look)
    resizes.observe(area)
    area.addEventListener('scroll', look, { passive: true })
    return () => {
      resizes.disconnect()
      area.removeEventListener('scroll', look)
    }
  }, [scroller])

  // After every drawing: a row can change its height with its text, with the window's width and with the font.
  useLayoutEffect(() => {
    let hasChanged = false
    for (const [position, row] of rowsIn(list.current!).entries()) {
      const { index } = rows[position]!
      const height = Math.ceil(row.getBoundingClientRect().height)
      if (height <= 0) continue
      measured.set(row.dataset.row!, height)
      hasChanged ||= heights[index] !== height
      heights[index] = height
    }
    if (hasChanged) setMeasured((times) => times + 1)
  })

  useImperativeHandle(ref, () => ({
    reveal(index, block) {
      const top = sumOf(heights.subarray(0, index))
      flushSync(() => setView((last) => ({ ...last, top })))
      const key = keyOf(items[index]!, index)
      const row = rowsIn(list.current!).find(({ dataset }) => dataset.row === key)
      row?.scrollIntoView({ block })
    },
  }))

  const Row = List === 'ul' ? 'li' : 'div'
  const space = (height: number) =>
    height > 0 && <Row aria-hidden className="[overflow-anchor:none]" style={{ height }} />
  return (
    <List ref={list}>
      {rows.map(({ index, gap }) => {
        const key = keyOf(items[index]!, index)
        const place = List === 'ul' && { 'aria-posinset': index + 1, 'aria-setsize': items.length }
        return (
          <Fragment key={key}>
            {space(gap)}
            <Row data-row={key} {...place} className="flow-root">
              {children(items[index]!, index)}
            </Row>
          </Fragment>
        )
      })}
      {space(gap)}
    </List>
  )
}

function rowsIn(list: HTMLElement): HTMLElement[] {
  return [...list.querySelectorAll<HTMLElement>(':scope > [data-row]')]
}

/** A row that went with the focus or with selected text would take it away. */
function keysInUse(list: HTMLElement): ReadonlySet<string> {
  const selection = getSelection()
  const isSelected = (row: Element) => !selection?.isCollapsed && selection?.containsNode(row, true)
  const inUse = rowsIn(list).filter((row) => row.matches(':focus-within') || isSelected(row))
  return new Set(inUse.map((row) => row.dataset.row!))
}

function placesOf<Item>(
  keys: ReadonlySet<string>,
  items: readonly Item[],
  keyOf: LongListProps<Item>['keyOf'],
): ReadonlySet<number> {
  if (keys.size === 0) return new Set()
  return new Set(items.flatMap((item, index) => (keys.has(keyOf(item, index)) ? index : [])))
}
