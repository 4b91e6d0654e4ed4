import * as Popover from 'radix-ui/popover'
import { useState } from 'react'
import { TextField } from './field.tsx'
import { type Suggesting, useSuggestions } from './suggestions.tsx'

interface SuggestBoxProps<Item> extends Suggesting<Item> {
  /** The first item is highlighted from the start, so that Enter picks it. */
  prefersFirst?: boolean
  /** Called for Enter while no item is highlighted. */
  onSubmit?: () => void
  onFocus?: () => void
  onBlur?: () => void
  autoFocus?: boolean
  /** The list opens as soon as the field has the focus, not only with the first letter. */
  opensOnFocus?: boolean
  className?: string
}

/** A text field with a list of suggestions that opens below it. */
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
    onEscape: suggesting.onEscape ?? (isOpen ? () => setWanted(false) : undefined),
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
          // The field keeps the focus, so that the user can go on typing.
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
