import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { PagePlace, WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { pageKey, samePage } from '../../../src/shared/knowledge/page-place.ts'
import { useLanguage } from '../../ui/language.ts'
import type { PageGroup } from './page-groups.ts'
import { PageRow } from './page-row.tsx'
import { RowMenu } from './row-menu.tsx'
import { LABEL_PX, ROW_PX, rowsInView, type View } from './rows-in-view.ts'

interface PageListProps {
  groups: PageGroup[]
  selected: PagePlace | null
  /** Returns the wiki to name in the row of a page; null where the wiki is clear anyway. */
  wikiOf: (page: WikiPageMeta) => string | null
  ownSpaces: string[]
}

/** Must be less than the height that is drawn above and below the view. */
const REDRAW_AFTER_PX = 200

// Kept outside of the component, so that a user who comes back to Knowledge finds the list where it was.
let lastTop = 0

export function PageList({ groups, selected, wikiOf, ownSpaces }: PageListProps) {
  const language = useLanguage()
  const scroller = useRef<HTMLDivElement>(null)
  const [view, setView] = useState<View>({ top: lastTop, height: window.innerHeight })
  /** The page whose row gets the focus with Tab. The arrow keys go on from there. */
  const [stop, setStop] = useState<PagePlace | null>(null)

  const placed = useMemo(() => place(groups), [groups])
  const rows = useMemo(() => groups.flatMap(({ pages }) => pages), [groups])
  const indexOf = (wanted: PagePlace | null) => rows.findIndex((page) => samePage(page, wanted))
  const selectedAt = indexOf(selected)
  const lastStopAt = useRef(0)
  const knownAt = stop ? indexOf(stop) : selectedAt
  // After a page is deleted, the row that takes its place gets the focus.
  const stopAt = knownAt < 0 ? Math.min(lastStopAt.current, rows.length - 1) : knownAt
  lastStopAt.current = stopAt
  // These rows are drawn wherever the list is scrolled to, since Tab, the arrow keys, Home and End lead to them.
  const always = [0, stopAt - 1, stopAt, stopAt + 1, rows.length - 1]

  function look() {
    const { scrollTop: top, clientHeight: height } = scroller.current!
    lastTop = top
    setView((last) =>
      height === last.height && Math.abs(top - last.top) < REDRAW_AFTER_PX ? last : { top, height },
    )
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: only reads sizes from the page, so it never has to run again
  useLayoutEffect(() => {
    scroller.current!.scrollTop = lastTop
    const resizes = new ResizeObserver(look)
    resizes.observe(scroller.current!)
    return () => resizes.disconnect()
  }, [])

  // Scrolls to the row of a page that was opened from another place than the list.
  const selectedKey = selected && selectedAt >= 0 ? pageKey(selected) : null
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list must not scroll when only its pages change
  useEffect(() => {
    if (!selectedKey) return
    const group = placed.findLast(({ first }) => first <= selectedAt)!
    const top = group.rowsTop + (selectedAt - group.first) * ROW_PX
    const { scrollTop, clientHeight } = scroller.current!
    const isInView = top >= scrollTop && top + ROW_PX <= scrollTop + clientHeight
    if (!isInView) scroller.current!.scrollTop = top - clientHeight / 3
  }, [selectedKey])

  const list = (
    <div ref={scroller} onScroll={look} className="relative min-h-0 flex-1 overflow-y-auto px-2 pb-4">
      {placed.map(({ label, pages, first, rowsTop }) => (
        <section key={label ?? ''} aria-label={label ?? textIn(language, { en: 'Pages', zh: '页面' })}>
          {label && (
            <h2
              className="flex items-end px-2 pb-1 text-sm font-medium text-faint"
              style={{ height: LABEL_PX }}
            >
              {label}
            </h2>
          )}
          {/* biome-ignore lint/a11y/noRedundantRoles: Safari doesn't treat a list without bullets as a list */}
          <ul role="list" className="relative" style={{ height: pages.length * ROW_PX }}>
            {rowsInView(
              pages.length,
              rowsTop,
              view,
              always.map((row) => row - first),
            ).map((row) => (
              <li
                key={pageKey(pages[row]!)}
                aria-posinset={row + 1}
                aria-setsize={pages.length}
                data-at={first + row}
                onFocus={() => setStop(pages[row]!)}
                className="absolute inset-x-0"
                style={{ top: row * ROW_PX, height: ROW_PX }}
              >
                <PageRow
                  page={pages[row]!}
                  wiki={wikiOf(pages[row]!)}
                  isSelected={first + row === selectedAt}
                  isStop={first + row === stopAt}
                />
              </li>
            ))}
          </ul>
        </section>
      ))}
    </div>
  )
  return <RowMenu area={list} pageAt={(at) => rows[at]} ownSpaces={ownSpaces} />
}

/** Adds to each group the index of its first row in the whole list, and the height at which its rows begin. */
function place(groups: PageGroup[]) {
  let first = 0
  let bottom = 0
  return groups.map((group) => {
    const placed = { ...group, first, rowsTop: bottom + (group.label ? LABEL_PX : 0) }
    first += group.pages.length
    bottom = placed.rowsTop + group.pages.length * ROW_PX
    return placed
  })
}
