// A field with a list of what fits the typed text. One goes on typing while the arrow keys choose in the list, and Enter
// takes what is highlighted.

import { type KeyboardEvent, type MouseEvent, type ReactNode, useEffect, useId, useState } from 'react'
import { classes } from '../classes.ts'

export interface Suggesting<Item> {
  /** What is looked for here, for a screen reader. */
  label: string
  placeholder?: string
  text: string
  onType: (text: string) => void
  items: readonly Item[]
  keyOf: (item: Item) => string
  /** What the row of an item shows. */
  children: (item: Item) => ReactNode
  onPick: (item: Item) => void
  onEscape?: () => void
  /** For keys that mean something in this field alone; true for one that shall do nothing else. */
  onKey?: (key: string) => boolean
  /** Tab takes what is highlighted, as Enter does. */
  picksOnTab?: boolean
}

interface Options<Item> extends Suggesting<Item> {
  isOpen: boolean
  /** Missing where the list stays. */
  setOpen?: (isOpen: boolean) => void
  prefersFirst: boolean
  onSubmit?: () => void
}

/** How far each key moves the highlight. Home and End belong to the text. */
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

  // What stands at the same place of another list is something else.
  const keys = items.map(keyOf).join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys are what tells one list from another
  useEffect(() => highlight(first), [keys, first])

  function open() {
    if (!isOpen) setHighlighted(first)
    setOpen?.(true)
  }
  function pick(item: Item) {
    setOpen?.(false)
    onPick(item)
  }
  /** The highlight stops at both ends. */
  function move(step: number) {
    const isAbove = highlighted < 0 && step < 0
    if (!isAbove) highlight(Math.min(Math.max(0, highlighted + step), items.length - 1))
  }

  function press(event: KeyboardEvent) {
    const { key, shiftKey } = event
    const item = isOpen ? items[highlighted] : undefined
    const isPick = picksOnTab && key === 'Tab' && !shiftKey && item !== undefined
    const step = STEPS[key]
    if (onKey?.(key)) event.preventDefault()
    else if (step) {
      event.preventDefault()
      isOpen ? move(step) : open()
    } else if (key === 'Escape') {
      event.preventDefault()
      onEscape?.()
    } else if (key === 'Enter' || isPick) {
      event.preventDefault()
      item === undefined ? onSubmit?.() : pick(item)
    }
  }

  const rowProps = (item: Item, index: number) => ({
    id: idOf(index),
    role: 'option',
    'aria-selected': index === highlighted,
    // The field keeps the focus.
    onMouseDown: (event: MouseEvent) => event.preventDefault(),
    onMouseMove: () => setHighlighted(index),
    onClick: () => pick(item),
  })

  return {
    inputProps: {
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
        open()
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
