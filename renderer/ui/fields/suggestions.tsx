// What all text fields with suggestions have in common. The arrow keys move the highlight in the list while the user can go on
// typing, and Enter picks the highlighted item.

import { type KeyboardEvent, type MouseEvent, type ReactNode, useEffect, useId, useState } from 'react'
import { clamp } from '../../../src/shared/clamp.ts'
import { OWN_ESCAPE } from '../behaviour/own-escape.ts'
import { classes } from '../classes.ts'

export interface Suggesting<Item> {
  /** What is searched for here, for screen readers. */
  label: string
  placeholder?: string
  text: string
  onType: (text: string) => void
  items: readonly Item[]
  keyOf: (item: Item) => string
  /** Draws the row of an item. */
  children: (item: Item) => ReactNode
  onPick: (item: Item) => void
  /** What Escape does in this field. Without it, the key belongs to what lies around the field. */
  onEscape?: () => void
  /** Handles keys that have a meaning only in this field. Returns true when the key must do nothing else. */
  onKey?: (key: string) => boolean
  /** Tab picks the highlighted item, as Enter does. */
  picksOnTab?: boolean
}

interface Options<Item> extends Suggesting<Item> {
  isOpen: boolean
  /** Missing when the list is always open. */
  setOpen?: (isOpen: boolean) => void
  prefersFirst: boolean
  onSubmit?: () => void
}

/** How many rows each key moves the highlight. Home and End are missing, because they move the caret in the text. */
const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, PageDown: 10, PageUp: -10 }

export function useSuggestions<Item>({
  label,
  placeholder,
  text,
  onType,
  items,
  keyOf,
  children,
  onPick,
  onEscape,
  onKey,
  picksOnTab = false,
  isOpen,
  setOpen,
  prefersFirst,
  onSubmit,
}: Options<Item>) {
  const list = useId()
  const idOf = (index: number) => `${list}-${index}`
  const first = prefersFirst ? 0 : -1
  const [highlighted, setHighlighted] = useState(first)

  function highlight(index: number) {
    setHighlighted(index)
    document.getElementById(idOf(index))?.scrollIntoView({ block: 'nearest' })
  }

  // When the list changes, the highlight starts again, because another item stands in its place now.
  const keys = items.map(keyOf).join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: only other keys mean another list
  useEffect(() => highlight(first), [keys, first])

  function open() {
    if (!isOpen) setHighlighted(first)
    setOpen?.(true)
  }
  function pick(item: Item) {
    setOpen?.(false)
    onPick(item)
  }
  function move(step: number) {
    const isAbove = highlighted < 0 && step < 0
    if (!isAbove) highlight(clamp(highlighted + step, 0, items.length - 1))
  }

  function press(event: KeyboardEvent) {
    const { key, shiftKey } = event
    const item = isOpen ? items[highlighted] : undefined
    const isPick = picksOnTab && key === 'Tab' && !shiftKey && item !== undefined
    // In a closed list, the page keys scroll the page.
    const step = isOpen || key.startsWith('Arrow') ? STEPS[key] : undefined
    if (onKey?.(key)) event.preventDefault()
    else if (step) {
      event.preventDefault()
      isOpen ? move(step) : open()
    } else if (key === 'Escape') {
      if (!onEscape) return
      event.preventDefault()
      onEscape()
    } else if (key === 'Enter' || isPick) {
      event.preventDefault()
      item === undefined ? onSubmit?.() : pick(item)
    }
  }

  const rowProps = (item: Item, index: number) => ({
    id: idOf(index),
    role: 'option',
    'aria-selected': index === highlighted,
    // Keeps the focus in the field.
    onMouseDown: (event: MouseEvent) => event.preventDefault(),
    onMouseMove: () => setHighlighted(index),
    onClick: () => pick(item),
  })

  return {
    inputProps: {
      ...(onEscape && OWN_ESCAPE),
      role: 'combobox',
      'aria-label': label,
      'aria-autocomplete': 'list',
      'aria-expanded': isOpen,
      'aria-controls': list,
      'aria-activedescendant': isOpen && highlighted >= 0 ? idOf(highlighted) : undefined,
      autoComplete: 'off',
      placeholder,
      value: text,
      onChange: ({ currentTarget }: { currentTarget: HTMLInputElement }) => {
        // An item that was highlighted before must not be picked in place of the new text.
        setHighlighted(first)
        setOpen?.(true)
        onType(currentTarget.value)
      },
      onClick: open,
      onKeyDown: press,
    } as const,
    menuProps: { id: list, role: 'listbox', 'aria-label': label } as const,
    rows: items.map((item, index) => (
      <li
        key={keyOf(item)}
        {...rowProps(item, index)}
        className={classes('rounded-md px-2.5 py-1.5', index === highlighted && 'bg-ink/7')}
      >
        {children(item)}
      </li>
    )),
  }
}
