import { useEffect, useState } from 'react'
import { SearchField } from '../../ui/fields/search-field.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Segments } from '../../ui/segments.tsx'
import type { Kind } from './find-meetings.ts'

const SEARCH_DEBOUNCE_MS = 200

const TEXTS = {
  en: {
    show: 'Show',
    kinds: { all: 'All', meeting: 'Meetings', note: 'Voice notes' },
    all: 'All meetings',
    search: 'Search meetings',
    placeholder: 'Search title, people, transcript…',
  },
  zh: {
    show: '显示',
    kinds: { all: '全部', meeting: '会议', note: '语音笔记' },
    all: '全部会议',
    search: '搜索会议',
    placeholder: '搜标题、人名、转写…',
  },
}

const KINDS: Kind[] = ['all', 'meeting', 'note']

interface FilterBarProps {
  kind: Kind
  /** Whether there are voice notes, so that the user can choose a kind. */
  hasKinds: boolean
  onKind: (kind: Kind) => void
  /** Called with the typed text after a short pause. */
  onQuery: (query: string) => void
}

export function FilterBar({ kind, hasKinds, onKind, onQuery }: FilterBarProps) {
  const { show, kinds, all } = TEXTS[useLanguage()]
  const options = KINDS.map((value) => ({ value, label: kinds[value] }))
  return (
    <div className="mb-3 flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
      {hasKinds ? (
        <Segments label={show} value={kind} options={options} onChange={onKind} />
      ) : (
        <h2 className="shrink-0 text-lg font-semibold text-ink">{all}</h2>
      )}
      <SearchBox onQuery={onQuery} />
    </div>
  )
}

function SearchBox({ onQuery }: { onQuery: (query: string) => void }) {
  const { search, placeholder } = TEXTS[useLanguage()]
  const [typed, setTyped] = useState('')

  useEffect(() => {
    const timer = setTimeout(() => onQuery(typed.trim()), SEARCH_DEBOUNCE_MS)
    return () => clearTimeout(timer)
  }, [typed, onQuery])

  return (
    <SearchField
      label={search}
      placeholder={placeholder}
      value={typed}
      onChange={setTyped}
      className="w-72"
    />
  )
}
