// A list of any length inside a scrolling area. Only some rows are drawn: those in view, the one with the keyboard's focus and
// those with selected text. Empty blocks keep the space of the others. Rows and blocks stand in the normal flow of the page, so
// that the browser keeps the view in place when a row turns out taller than expected.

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

/** The rows are chosen again after this much scrolling. This has to be less than `BEYOND_VIEW_PX` in `rows-to-draw.ts`. */
const REDRAW_AFTER_PX = 100

export interface LongListHandle {
  /** Scrolls to a row, even if it isn't drawn yet. */
  reveal(index: number, block: ScrollLogicalPosition): void
}

interface LongListProps<Item> {
  items: readonly Item[]
  /** Returns a name for the row. A row that may get another height needs another name, because heights are kept by name. */
  keyOf: (item: Item, index: number) => string
  /** Returns the usual height of a row in pixels, for rows that were not drawn yet. */
  rowHeight: (item: Item) => number
  /** The area around the list that scrolls. */
  scroller: RefObject<HTMLElement | null>
  /** Set when the view begins at the end of the list. */
  startsAtEnd?: boolean
  /** With "ul", screen readers tell how many rows there are. */
  as?: 'div' | 'ul'
  /** Has to contain "select-text" when the rows have texts to select and nothing around the list has it. */
  className?: string
  /** Draws the content of a row. Space around it has to be padding, because margins are not measured. */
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
  className,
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
    if (measured.size === 0) return Float64Array.from(items, rowHeight)
    return Float64Array.from(items, (item, index) => measured.get(keyOf(item, index)) ?? rowHeight(item))
  }, [items, keyOf, rowHeight, measured])
  const [isWhole, setWhole] = useState(false)
  const held = useMemo(() => placesOf(view.held, items, keyOf), [view.held, items, keyOf])
  // Rows that turn out taller than expected push others away from the view. These stay until it moves, since it may follow them,
  // and screen readers would read them out again.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new view begins with none
  const drawn = useMemo(() => new Set<number>(), [view])
  const stays = { has: (index: number) => isWhole || held.has(index) || drawn.has(index) }
  const { rows, gap } = rowsToDraw(heights, view, stays)

  useEffect(() => {
    const area = scroller.current!
    const updateView = () => {
      // React removes a list from the page a moment before it ends its effects.
      if (!list.current) return
      const top = area.getBoundingClientRect().top - list.current.getBoundingClientRect().top
      const { clientHeight: height, clientWidth: width } = area
      setView((last) => {
        const isSameSize = height === last.height && width === last.width
        const isNear = isSameSize && Math.abs(top - last.top) < REDRAW_AFTER_PX
        return isNear ? last : { top, height, width, held: keysInUse(list.current!) }
      })
    }
    const resizes = new ResizeObserver(updateView)
    resizes.observe(area)
    area.addEventListener('scroll', updateView, { passive: true })
    return () => {
      resizes.disconnect()
      area.removeEventListener('scroll', updateView)
    }
  }, [scroller])

  // The browser copies what is on the page. So when the selection reaches over rows that aren't drawn, all are for this moment.
  useEffect(() => {
    const drawCopied = () => {
      if (!list.current || !isGapSelected(list.current)) return
      flushSync(() => setWhole(true))
      setTimeout(() => setWhole(false))
    }
    document.addEventListener('copy', drawCopied, true)
    return () => document.removeEventListener('copy', drawCopied, true)
  }, [])

  // Rows are measured after each drawing, because the text, the width of the window or the font may have changed their height.
  useLayoutEffect(() => {
    let hasChanged = false
    for (const [position, row] of rowsIn(list.current!).entries()) {
      const { index } = rows[position]!
      if (!isWhole) drawn.add(index)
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
  // The line break gives a selection of the whole page a place to begin or end, as the text of a drawn row would.
  const space = (height: number) => (
    <Row aria-hidden className="overflow-hidden [overflow-anchor:none]" style={{ height }}>
      {height > 0 && <br />}
    </Row>
  )
  return (
    // Screen readers must not announce rows that are drawn only to be copied.
    <List ref={list} className={className} aria-busy={isWhole}>
      {space(rows[0]?.gap ?? 0)}
      {rows.map(({ index, gap }, position) => {
        const key = keyOf(items[index]!, index)
        const place = List === 'ul' && { 'aria-posinset': index + 1, 'aria-setsize': items.length }
        return (
          <Fragment key={key}>
            {position > 0 && gap > 0 && space(gap)}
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

/** Returns whether some of the selected text belongs to rows that aren't drawn. */
function isGapSelected(list: HTMLElement): boolean {
  const selection = getSelection()
  if (!selection || selection.isCollapsed) return false
  const gaps = list.querySelectorAll(':scope > :not([data-row], :empty)')
  return [...gaps].some((gap) => selection.containsNode(gap, true))
}

/**
 * Returns the rows with the focus, with selected text, or with the place of the last click, where a selection with Shift begins.
 * All these would be lost if the rows were removed from the page.
 */
function keysInUse(list: HTMLElement): ReadonlySet<string> {
  const selection = getSelection()
  const isSelected = (row: Element) => selection?.containsNode(row, true)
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
