// The view "Dictation": everything that the user has dictated or asked by voice.

import { useDeferredValue, useEffect, useMemo, useState } from 'react'
import { useToday } from '../ui/behaviour/use-now.ts'
import { EmptyState } from '../ui/empty-state.tsx'
import { SearchField } from '../ui/fields/search-field.tsx'
import { Segments } from '../ui/segments.tsx'
import { Skeleton } from '../ui/skeleton.tsx'
import { daysOf, FILTERS, type Filter, followHistory, useHistory } from './history-list.ts'
import { HistoryRow } from './history-row.tsx'

export function History() {
  useEffect(followHistory, [])
  const [filter, setFilter] = useState<Filter>('all')
  const [query, setQuery] = useState('')
  return (
    <div className="@container h-full overflow-y-auto">
      <div className="mx-auto max-w-250 px-8 pt-7 pb-12 max-sm:px-4 @3xl:px-12">
        <h1 className="text-2xl font-semibold text-ink">History</h1>
        <p className="mt-1 text-muted">Past dictations and voice answers. Click a row to copy it.</p>
        <div className="mt-5 mb-2 flex flex-wrap items-center gap-2.5">
          <SearchField
            label="Search dictations"
            placeholder="Search dictations…"
            value={query}
            onChange={setQuery}
            className="w-64"
          />
          <Segments label="Show" value={filter} options={FILTERS} onChange={setFilter} />
        </div>
        <List filter={filter} query={useDeferredValue(query)} />
      </div>
    </div>
  )
}

function List({ filter, query }: { filter: Filter; query: string }) {
  const { items, hasFailed } = useHistory()
  const today = useToday()
  // biome-ignore lint/correctness/useExhaustiveDependencies: "today" becomes "yesterday" at midnight
  const days = useMemo(() => daysOf(items ?? [], filter, query), [items, filter, query, today])
  if (!items) return hasFailed ? <p className="py-6 text-muted">Couldn't load history.</p> : <Loading />
  if (items.length === 0) {
    return (
      <EmptyState
        title="No history yet"
        action={
          <p className="max-w-100 text-balance text-muted">
            Dictations and voice answers appear here after you use the hotkeys — tap Ctrl or hold fn to
            dictate.
          </p>
        }
      />
    )
  }
  if (days.length === 0) return <p className="py-6 text-muted">No entries match this filter.</p>
  return days.map(({ label, entries }) => (
    <section key={label} className="-mx-3 pt-4 [content-visibility:auto]" aria-label={label}>
      <h2 className="mb-1 px-3 text-sm font-medium text-muted">{label}</h2>
      <ul>
        {entries.map((entry) => (
          <HistoryRow key={entry.id} entry={entry} />
        ))}
      </ul>
    </section>
  ))
}

const PLACEHOLDERS = ['w-4/5', 'w-3/5', 'w-2/3', 'w-1/2']

function Loading() {
  return (
    <div role="status" aria-label="Loading history" className="space-y-4 pt-6">
      {PLACEHOLDERS.map((width) => (
        <Skeleton key={width} className={`h-4 ${width}`} />
      ))}
    </div>
  )
}
