import { useEffect, useRef } from 'react'
import { SuggestBox } from '../ui/fields/suggest-box.tsx'
import { nameOrAddress, type Person } from './people-names.ts'

interface AddressBoxProps {
  label: string
  placeholder: string
  text: string
  onType: (text: string) => void
  suggestions: readonly (Person & { hasDeclined?: boolean })[]
  onPick: (person: Person) => void
  /** Enter or a comma after an address. */
  onEnter: () => void
  onEscape: () => void
  /** One has gone on elsewhere. */
  onLeave: () => void
  /** The text can only be part of a name, so that Enter takes the first whom it fits. */
  isName: boolean
  /** True for a key that shall do nothing else. */
  onKey?: (key: string) => boolean
  autoFocus?: boolean
  opensOnFocus?: boolean
  picksOnTab?: boolean
  className?: string
}

/** Adds people by their address, or by the name of somebody who is known. */
export function AddressBox({ suggestions, isName, onEnter, onLeave, onKey, ...box }: AddressBoxProps) {
  const [leave, comeBack] = useLeaving(onLeave)

  function press(key: string): boolean {
    if (onKey?.(key)) return true
    if (key === ',' && box.text.trim()) onEnter()
    return key === ','
  }

  return (
    <SuggestBox
      {...box}
      items={suggestions}
      keyOf={({ email }) => email}
      prefersFirst={isName}
      onSubmit={onEnter}
      onKey={press}
      onFocus={comeBack}
      onBlur={leave}
    >
      {(person) => (
        <span className="flex items-baseline gap-2">
          <span className="min-w-0 flex-1 wrap-anywhere">
            {nameOrAddress(person)}
            {person.name && <span className="block text-sm text-muted">{person.email}</span>}
          </span>
          {person.hasDeclined && <span className="shrink-0 text-sm text-muted">declined</span>}
        </span>
      )}
    </SuggestBox>
  )
}

const LEAVE_MS = 120

/** What is pressed must not move away under the pointer: the form changes once the press is over. */
function useLeaving(onLeave: () => void): [leave: () => void, comeBack: () => void] {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const act = useRef(onLeave)
  act.current = onLeave
  useEffect(() => () => clearTimeout(timer.current), [])

  function wait() {
    timer.current = setTimeout(() => {
      if (document.documentElement.matches(':active')) wait()
      else act.current()
    }, LEAVE_MS)
  }
  return [wait, () => clearTimeout(timer.current)]
}
