import { type Dispatch, type SetStateAction, useEffect, useState } from 'react'
import { Choice } from '../../ui/fields/choice.tsx'
import { SearchField } from '../../ui/fields/search-field.tsx'
import { useLanguage } from '../../ui/language.ts'
import type { Kind, Search } from './find-meetings.ts'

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
  search: Search
  /** Whether there are voice notes, so that the user can choose a kind. */
  hasKinds: boolean
  /** Called for a typed text after a short pause. */
  onSearch: Dispatch<SetStateAction<Search>>
}

export function FilterBar({ search, hasKinds, onSearch }: FilterBarProps) {
  const { show, kinds, all } = TEXTS[useLanguage()]
  const options = KINDS.map((value) => ({ value, label: kinds[value] }))
  return (
    <div className="mb-3 flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
      {hasKinds ? (
        <Choice
          label={show}
          value={search.kind}
          options={options}
          onChange={(kind) => onSearch((before) => ({ ...before, kind }))}
        />
      ) : (
        <h2 className="shrink-0 text-lg font-semibold text-ink">{all}</h2>
      )}
      <SearchBox query={search.query} onSearch={onSearch} />
    </div>
  )
}

function SearchBox({ query, onSearch }: { query: string; onSearch: FilterBarProps['onSearch'] }) {
  const { search, placeholder } = TEXTS[useLanguage()]
  const [typed, setTyped] = useState(query)

  useEffect(() => {
    const timer = setTimeout(
      () => onSearch((before) => ({ ...before, query: typed.trim() })),
      SEARCH_DEBOUNCE_MS,
    )
    return () => clearTimeout(timer)
  }, [typed, onSearch])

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
