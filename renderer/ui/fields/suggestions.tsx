// A field with a list of what fits the typed text. One goes on typing while the arrow keys choose in the list, and Enter
// takes what is highlighted.

import { useCombobox } from 'downshift'
import { type KeyboardEvent, type ReactNode, useEffect } from 'react'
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
  const first = prefersFirst ? 0 : -1
  const { getInputProps, getMenuProps, getItemProps, highlightedIndex, setHighlightedIndex } = useCombobox({
    items: items as Item[],
    isOpen,
    onIsOpenChange: (change) => setOpen?.(change.isOpen),
    initialHighlightedIndex: first,
    defaultHighlightedIndex: first,
    stateReducer: keepHighlight,
  })

  // What stands at the same place of another list is something else.
  const keys = items.map(keyOf).join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: the keys are what tells one list from another
  useEffect(() => setHighlightedIndex(first), [keys, first])

  function pick(item: Item) {
    setOpen?.(false)
    onPick(item)
  }
  function press(event: KeyboardEvent<HTMLInputElement>) {
    if (onKey?.(event.key)) {
      event.preventDefault()
      return leaveAlone(event)
    }
    const highlighted = isOpen ? items[highlightedIndex] : undefined
    const isPick = picksOnTab && event.key === 'Tab' && !event.shiftKey && highlighted !== undefined
    const isOurs = isPick || event.key === 'Enter' || event.key === 'Escape'
    // Home and End belong to the text.
    if (isOurs || ['Home', 'End'].includes(event.key)) leaveAlone(event)
    if (!isOurs) return
    event.preventDefault()
    if (event.key === 'Escape') onEscape?.()
    else if (highlighted !== undefined) pick(highlighted)
    else onSubmit?.()
  }

  return {
    inputProps: getInputProps({
      'aria-label': label,
      placeholder,
      // At once and not after the library's own state, or the caret would jump to the end.
      value: text,
      onChange: (event) => onType(event.currentTarget.value),
      onKeyDown: press,
    }),
    menuProps: getMenuProps({ 'aria-label': label }, { suppressRefError: true }),
    rows: items.map((item, index) => (
      <li
        key={keyOf(item)}
        {...getItemProps({
          item,
          index,
          onClick: (event) => {
            leaveAlone(event)
            pick(item)
          },
        })}
        className={classes('rounded-md px-2.5 py-1.5', index === highlightedIndex && 'bg-ink/7')}
      >
        {children(item)}
      </li>
    )),
  }
}

/** The library then does nothing with it. */
function leaveAlone({ nativeEvent }: { nativeEvent: Event }) {
  Object.assign(nativeEvent, { preventDownshiftDefault: true })
}

const { InputKeyDownArrowDown, InputKeyDownArrowUp, InputClick, InputBlur, MenuMouseLeave } =
  useCombobox.stateChangeTypes

type Reducer = NonNullable<Parameters<typeof useCombobox<unknown>>[0]['stateReducer']>

/** The arrow keys stop at both ends, and nothing is highlighted or chosen by leaving. */
const keepHighlight: Reducer = (before, { type, changes }) => {
  const moved = (changes.highlightedIndex ?? -1) - before.highlightedIndex
  const wrapped = (type === InputKeyDownArrowDown && moved < 0) || (type === InputKeyDownArrowUp && moved > 0)
  if ((wrapped && before.isOpen) || type === MenuMouseLeave) return before
  if (type === InputClick) return { ...before, isOpen: true }
  if (type === InputBlur) return { ...before, isOpen: false }
  return changes
}
