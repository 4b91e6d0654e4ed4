import { Search, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { TextField } from '../../ui/field.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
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
  hasKinds: boolean
  onKind: (kind: Kind) => void
  /** Called once the typing rests. */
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
  const box = useRef<HTMLInputElement>(null)

  useEffect(() => {
    const timer = setTimeout(() => onQuery(typed.trim()), SEARCH_DEBOUNCE_MS)
    return () => clearTimeout(timer)
  }, [typed, onQuery])

  function clear() {
    setTyped('')
    box.current?.focus()
  }

  return (
    <div className="relative w-72 max-w-full">
      <TextField
        ref={box}
        label="Search meetings"
        hideLabel
        icon={<Search size={14} />}
        placeholder="Search title, people, transcript…"
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
        onKeyDown={(event) => event.key === 'Escape' && !event.nativeEvent.isComposing && setTyped('')}
      />
      {typed && (
        <IconButton
          label="Clear search"
          size="sm"
          icon={<X size={13} />}
          onClick={clear}
          className="absolute top-[3px] right-[3px]"
        />
      )}
    </div>
  )
}
