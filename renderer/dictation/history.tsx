// The view "Dictation": everything that the user has dictated or asked by voice.

import { type RefObject, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react'
import { useSavedSettings } from '../app/saved-settings.ts'
import { useToday } from '../ui/behaviour/use-now.ts'
import { EmptyState } from '../ui/empty-state.tsx'
import { Choice } from '../ui/fields/choice.tsx'
import { SearchField } from '../ui/fields/search-field.tsx'
import { useLanguage } from '../ui/language.ts'
import { LongList } from '../ui/long-list.tsx'
import { isMac } from '../ui/machine.ts'
import { Skeleton } from '../ui/skeleton.tsx'
import { DICTATION_OFF, dictationSettings } from './dictation-settings.ts'
import { type Filter, findEntries, followHistory, useHistory } from './history-list.ts'
import { HistoryRow } from './history-row.tsx'

/**
 * The keys of `filters` match the values of `Filter`, by which the labels of the choice are looked
 * up.
 */
const TEXTS = {
  en: {
    title: 'History',
    intro: 'Past dictations and voice answers. Click a row to copy it.',
    search: 'Search dictations',
    show: 'Show',
    filters: { all: 'All', fix: 'Dictations', translate: 'Translate', ask: 'Ask' },
    failed: "Couldn't load history.",
    empty: 'No history yet',
    howTo: `Dictations and voice answers appear here after you use the hotkeys — tap Ctrl${isMac ? ' or hold fn' : ''} to dictate.`,
    noMatch: 'No entries match this filter.',
    loading: 'Loading history',
  },
  zh: {
    title: '历史记录',
    intro: '以往的听写和语音问答。点一行就能复制。',
    search: '搜索听写',
    show: '显示',
    filters: { all: '全部', fix: '听写', translate: '翻译', ask: '提问' },
    failed: '没能读取历史记录。',
    empty: '还没有历史记录',
    howTo: `用快捷键听写或提问后，内容会出现在这里。轻按 Ctrl ${isMac ? '或按住 fn ' : ''}就能开始听写。`,
    noMatch: '没有符合条件的记录。',
    loading: '正在加载历史记录',
  },
}

/**
 * The order in which the choices appear, with the one that hides nothing first.
 */
const FILTERS: Filter[] = ['all', 'fix', 'translate', 'ask']

/**
 * Keeps the filter and the search text, and hands both to the list along with the element that
 * scrolls. The search field gets the text at once, while the list gets a deferred copy, so typing
 * stays responsive even if filtering a long history takes a while.
 */
export function History() {
  const texts = TEXTS[useLanguage()]
  // Follows the history for as long as the view is open. What the function returns serves as the
  // effect's cleanup.
  useEffect(followHistory, [])
  const [filter, setFilter] = useState<Filter>('all')
  const [query, setQuery] = useState('')
  // The whole page scrolls, heading and search included, so the list has to be told which element
  // that is.
  const scroller = useRef<HTMLDivElement>(null)
  return (
    <div ref={scroller} className="@container h-full overflow-y-auto">
      <div className="mx-auto max-w-250 px-8 pt-7 pb-12 max-sm:px-4 @3xl:px-12">
        <h1 className="text-2xl font-semibold text-ink">{texts.title}</h1>
        <p className="mt-1 text-muted">{texts.intro}</p>
        <div className="mt-5 mb-2 flex flex-wrap items-center gap-2.5">
          <SearchField
            label={texts.search}
            placeholder={`${texts.search}…`}
            value={query}
            onChange={setQuery}
            className="w-64"
          />
          <Choice
            label={texts.show}
            value={filter}
            options={FILTERS.map((value) => ({ value, label: texts.filters[value] }))}
            onChange={setFilter}
          />
        </div>
        <List filter={filter} query={useDeferredValue(query)} scroller={scroller} />
      </div>
    </div>
  )
}

// In pixels. With these, the view reaches the end of the list when the user jumps there.
const ROW_HEIGHT = 31
/**
 * Added to the height of a row when a day's name stands above it: 37 + 31 = 68 px for the first
 * entry of a day, and 31 px for the next ones.
 */
const DAY_HEIGHT = 37

interface ListProps {
  filter: Filter
  query: string
  scroller: RefObject<HTMLElement | null>
}

/**
 * The hooks all run before the first early return, as React needs them in the same order in each
 * render. The results are worked out again only when the entries, the filter, the search, the
 * language or the day changes, not when a row is opened.
 */
function List({ filter, query, scroller }: ListProps) {
  const { items, hasFailed } = useHistory()
  const today = useToday()
  const language = useLanguage()
  const texts = TEXTS[language]
  // Compared with `false` on purpose: settings that haven't loaded yet are undefined and must not
  // be taken for a dictation that is switched off.
  const isOff = useSavedSettings(dictationSettings).settings?.enabled === false
  // biome-ignore lint/correctness/useExhaustiveDependencies: "today" becomes "yesterday" at midnight
  const found = useMemo(
    () => findEntries(items ?? [], filter, query, language),
    [items, filter, query, language, today],
  )
  /** The ids of the entries that show all of their text. */
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set())
  // Builds a new set each time, because React skips the update if it is given the same object
  // again. An id that is in the set is left out, any other is added, so several rows can be open
  // at once.
  const toggle = (id: string) =>
    setExpanded((ids) => new Set(ids.has(id) ? [...ids].filter((other) => other !== id) : [...ids, id]))
  // Missing items mean that nothing has been loaded yet, so this has to come before the check for
  // an empty list. If a load fails while there are items, they stay on view.
  if (!items) return hasFailed ? <p className="py-6 text-muted">{texts.failed}</p> : <Loading />
  if (items.length === 0) {
    return (
      <EmptyState
        title={texts.empty}
        action={
          <p className="max-w-100 text-balance text-muted">{isOff ? DICTATION_OFF[language] : texts.howTo}</p>
        }
      />
    )
  }
  // Here the history does have entries, but the filter or the search rules them all out, so the
  // hint about the hotkeys would be out of place.
  if (found.length === 0) return <p className="py-6 text-muted">{texts.noMatch}</p>
  return (
    <LongList as="ul" items={found} keyOf={keyOf} rowHeight={heightOf} scroller={scroller}>
      {({ entry, day }) => (
        <>
          {day && <h2 className="pt-4 pb-1 text-sm font-medium text-muted">{day}</h2>}
          <HistoryRow entry={entry} isExpanded={expanded.has(entry.id)} onToggle={() => toggle(entry.id)} />
        </>
      )}
    </LongList>
  )
}

type Item = ReturnType<typeof findEntries>[number]

/**
 * The id stays with an entry when the filter changes its position, which an index would not.
 */
const keyOf = ({ entry }: Item) => entry.id
const heightOf = ({ day }: Item) => (day ? DAY_HEIGHT + ROW_HEIGHT : ROW_HEIGHT)

/**
 * The widths are also the React keys of the bars, so they have to differ from each other.
 */
const PLACEHOLDERS = ['w-4/5', 'w-3/5', 'w-2/3', 'w-1/2']

function Loading() {
  const { loading } = TEXTS[useLanguage()]
  return (
    <div role="status" aria-label={loading} className="space-y-4 pt-6">
      {PLACEHOLDERS.map((width) => (
        <Skeleton key={width} className={`h-4 ${width}`} />
      ))}
    </div>
  )
}
