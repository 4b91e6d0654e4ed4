import { useEffect, useRef } from 'react'
import { textIn } from '../../src/shared/interface-language.ts'
import { SuggestBox } from '../ui/fields/suggest-box.tsx'
import { useLanguage } from '../ui/language.ts'
import { nameOrAddress, type Person } from './people-names.ts'

interface AddressBoxProps {
  label: string
  placeholder: string
  text: string
  onType: (text: string) => void
  suggestions: readonly (Person & { hasDeclined?: boolean })[]
  onPick: (person: Person) => void
  /** Called after Enter or a comma. */
  onEnter: () => void
  onEscape: () => void
  /** Called when the user has moved on to another field or clicked elsewhere. */
  onLeave: () => void
  /** The text can only be part of a name, so Enter picks the first suggestion. */
  isName: boolean
  /** Handles a key before the box does. Returns true if the box should ignore the key. */
  onKey?: (key: string) => boolean
  autoFocus?: boolean
  opensOnFocus?: boolean
  picksOnTab?: boolean
  className?: string
}

/** A field for adding people. The user types an address, or a name and picks a suggestion. */
export function AddressBox({ suggestions, isName, onEnter, onLeave, onKey, ...box }: AddressBoxProps) {
  const [leave, comeBack] = useLeaving(onLeave)
  const language = useLanguage()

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
          {person.hasDeclined && (
            <span className="shrink-0 text-sm text-muted">
              {textIn(language, { en: 'declined', zh: '已拒绝' })}
            </span>
          )}
        </span>
      )}
    </SuggestBox>
  )
}

const LEAVE_MS = 120

/**
 * Calls `onLeave` shortly after the field has lost the focus, but not while the mouse button is down: the form changes then, and
 * the button that the user is pressing would move away under the pointer.
 */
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
