// The lines of a transcript inside something that scrolls. Only those in view are on the page; the space of the others
// is kept by two blocks. The lines themselves stand in the page's own flow: a line that turns out taller than expected
// then moves nothing that the user is looking at.

import {
  type ReactNode,
  type Ref,
  type RefObject,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import type { TranscriptSegment } from '../../src/shared/contract/meetings.ts'
import { buildVirtualTranscript } from './virtual-transcript.ts'

/** Less than what is drawn beyond the view. */
const REDRAW_AFTER_PX = 100

export interface TranscriptLinesHandle {
  /** Scrolls to a line, wherever it is. */
  reveal(index: number, block: ScrollLogicalPosition): void
}

interface TranscriptLinesProps {
  segments: readonly TranscriptSegment[]
  /** What scrolls; the lines stand somewhere in it. */
  scroller: RefObject<HTMLElement | null>
  /** Draws the last lines first, for a view that begins at the end. */
  startsAtEnd?: boolean
  /** Draws one line. Space around it has to be padding: a margin would not be measured. */
  children: (segment: TranscriptSegment, index: number) => ReactNode
  ref?: Ref<TranscriptLinesHandle>
}

export function TranscriptLines({
  segments,
  scroller,
  startsAtEnd = false,
  children,
  ref,
}: TranscriptLinesProps) {
  const list = useRef<HTMLDivElement>(null)
  const [rowHeights] = useState(() => new Map<string, number>())
  const [, setMeasured] = useState(0)
  const [view, setView] = useState({ top: startsAtEnd ? Number.POSITIVE_INFINITY : 0, height: 0, width: 0 })
  const { rows, bottom, height } = buildVirtualTranscript(segments, view.top, view.height, rowHeights)

  useEffect(() => {
    const area = scroller.current!
    const look = () => {
      const top = area.getBoundingClientRect().top - list.current!.getBoundingClientRect().top
      const { clientHeight: height, clientWidth: width } = area
      setView((last) => {
        const isSameSize = height === last.height && width === last.width
        return isSameSize && Math.abs(top - last.top) < REDRAW_AFTER_PX ? last : { top, height, width }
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

  // After every drawing: a line can change its height with its text, with the window's width and with the font.
  useLayoutEffect(() => {
    let hasChanged = false
    for (const [position, { key }] of rows.entries()) {
      const measured = Math.ceil(list.current!.children[position + 1]!.getBoundingClientRect().height)
      if (measured <= 0 || rowHeights.get(key) === measured) continue
      rowHeights.set(key, measured)
      hasChanged = true
    }
    if (hasChanged) setMeasured((times) => times + 1)
  })

  useImperativeHandle(ref, () => ({
    reveal(index, block) {
      const before = buildVirtualTranscript(segments.slice(0, index), 0, 0, rowHeights)
      flushSync(() => setView((last) => ({ ...last, top: before.height })))
      list.current!.querySelector(`[data-index="${index}"]`)?.scrollIntoView({ block })
    },
  }))

  return (
    <div ref={list}>
      <div style={{ height: rows[0]?.top }} />
      {rows.map(({ segment, index, key }) => (
        <div key={key} data-index={index} className="flow-root">
          {children(segment, index)}
        </div>
      ))}
      <div style={{ height: height - bottom }} />
    </div>
  )
}
