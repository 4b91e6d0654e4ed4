import { useEffect, useState } from 'react'
import { SearchField } from '../../ui/fields/search-field.tsx'
import { Segments } from '../../ui/segments.tsx'
import type { Kind } from './find-meetings.ts'

const SEARCH_DEBOUNCE_MS = 200

const KINDS: { value: Kind; label: string }[] = [
  { value: 'all', label: 'All' },
  { value: 'meeting', label: 'Meetings' },
  { value: 'note', label: 'Voice notes' },
]

interface FilterBarProps {
  kind: Kind
  /** Whether there are voice notes, so that the user can choose a kind. */
  hasKinds: boolean
  onKind: (kind: Kind) => void
  /** Called with the typed text after a short pause. */
  onQuery: (query: string) => void
}

export function FilterBar({ kind, hasKinds, onKind, onQuery }: FilterBarProps) {
  return (
    <div className="mb-3 flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
      {hasKinds ? (
        <Segments label="Show" value={kind} options={KINDS} onChange={onKind} />
      ) : (
        <h2 className="shrink-0 text-lg font-semibold text-ink">All meetings</h2>
      )}
      <SearchBox onQuery={onQuery} />
    </div>
  )
}

function SearchBox({ onQuery }: { onQuery: (query: string) => void }) {
  const [typed, setTyped] = useState('')

  useEffect(() => {
    const timer = setTimeout(() => onQuery(typed.trim()), SEARCH_DEBOUNCE_MS)
    return () => clearTimeout(timer)
  }, [typed, onQuery])

  return (
    <SearchField
      label="Search meetings"
      placeholder="Search title, people, transcript…"
      value={typed}
      onChange={setTyped}
      className="w-72"
    />
  )
}
