// A field with a list of what fits the typed text. One goes on typing while the arrow keys choose in the list, and Enter
// takes what is highlighted. SuggestBox lets its list hang under the field while it is needed; SuggestPanel is all field
// and list, for a window or a dialog in which something is looked for.

import { useCombobox } from 'downshift'
import { Popover } from 'radix-ui'
import { type KeyboardEvent, type ReactNode, useEffect, useState } from 'react'
import { classes } from './classes.ts'
import { TextField } from './field.tsx'
import { KeyCap } from './key-cap.tsx'
import { isSubmitEnter } from './submit-enter.ts'

interface Suggesting<Item> {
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
}

interface SuggestBoxProps<Item> extends Suggesting<Item> {
  /** Enter takes the first item without an arrow key. */
  prefersFirst?: boolean
  /** Enter while nothing is highlighted. */
  onSubmit?: () => void
  onFocus?: () => void
  onBlur?: () => void
  autoFocus?: boolean
  /** The list opens with the focus, and not only with the first letter. */
  opensOnFocus?: boolean
  className?: string
}

export function SuggestBox<Item>({
  prefersFirst = false,
  onSubmit,
  onFocus,
  onBlur,
  autoFocus,
  opensOnFocus = false,
  className,
  ...suggesting
}: SuggestBoxProps<Item>) {
  const [isWanted, setWanted] = useState(false)
  const isOpen = isWanted && suggesting.items.length > 0
  const { inputProps, menuProps, rows } = useSuggestions({
    ...suggesting,
    isOpen,
    setOpen: setWanted,
    prefersFirst,
    onSubmit,
    onEscape: suggesting.onEscape ?? (() => setWanted(false)),
  })
  return (
    <Popover.Root open={isOpen}>
      <Popover.Anchor className={className}>
        <TextField
          {...inputProps}
          label={suggesting.label}
          hideLabel
          autoFocus={autoFocus}
          onFocus={() => {
            onFocus?.()
            if (opensOnFocus) setWanted(true)
          }}
          onBlur={() => {
            setWanted(false)
            onBlur?.()
          }}
        />
      </Popover.Anchor>
      <Popover.Portal>
        <Popover.Content
          align="start"
          sideOffset={4}
          collisionPadding={8}
          // The field keeps the focus: one goes on typing.
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
          onMouseDown={(event) => event.preventDefault()}
          className="z-menu max-h-66 w-(--radix-popover-trigger-width) min-w-48 animate-appear overflow-y-auto rounded-lg bg-card p-1 text-base text-ink shadow-float outline-none"
        >
          <ul {...menuProps}>{rows}</ul>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}

interface SuggestPanelProps<Item> extends Suggesting<Item> {
  icon?: ReactNode
  /** Stands above the rows: what they have in common, or why there are none. */
  note?: ReactNode
  className?: string
}

/** It takes the focus when it appears. */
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

interface Options<Item> extends Suggesting<Item> {
  isOpen: boolean
  /** Missing where the list stays. */
  setOpen?: (isOpen: boolean) => void
  prefersFirst: boolean
  onSubmit?: () => void
}

function useSuggestions<Item>({
  label,
  placeholder,
  text,
  onType,
  items,
  keyOf,
  children,
  onPick,
  onEscape,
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
    const isOurs = isSubmitEnter(event) || event.key === 'Escape'
    // Keys belong to an input method while it composes, and Home and End to the text.
    if (event.nativeEvent.isComposing || isOurs || ['Home', 'End'].includes(event.key)) leaveAlone(event)
    if (event.nativeEvent.isComposing || !isOurs) return
    event.preventDefault()
    const highlighted = isOpen ? items[highlightedIndex] : undefined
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
