import type { ReactNode } from 'react'
import { classes } from '../classes.ts'
import { KeyCap } from '../key-cap.tsx'
import { type Suggesting, useSuggestions } from './suggestions.tsx'

interface SuggestPanelProps<Item> extends Suggesting<Item> {
  icon?: ReactNode
  /** A line above the suggestions: what they have in common, or why there are none. */
  note?: ReactNode
  className?: string
}

/** A text field with a list of suggestions that is always open, for a window or a dialog that has nothing else. */
export function SuggestPanel<Item>({ icon, note, className, ...suggesting }: SuggestPanelProps<Item>) {
  const { inputProps, menuProps, rows } = useSuggestions({ ...suggesting, isOpen: true, prefersFirst: true })
  return (
    <div className={classes('flex min-h-0 flex-col', className)}>
      <div className="flex h-12 shrink-0 items-center gap-2.5 border-b border-line px-4 text-faint">
        {icon}
        <input
          type="text"
          {...inputProps}
          className="h-full min-w-0 flex-1 bg-transparent text-lg text-ink outline-none"
        />
        <KeyCap>esc</KeyCap>
      </div>
      {note && <p className="px-4 pt-3 pb-1 text-sm text-faint has-[+ul:empty]:pb-3">{note}</p>}
      <ul {...menuProps} className="min-h-0 overflow-y-auto p-1.5 empty:hidden">
        {rows}
      </ul>
    </div>
  )
}
