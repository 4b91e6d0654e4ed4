// A select for five or more fixed choices. For a few, use `Choice`, which shows them all at once.

import { Check, ChevronDown, ChevronsUpDown, ChevronUp } from 'lucide-react'
import * as Parts from 'radix-ui/select'
import { useState } from 'react'
import { InertBackground } from '../behaviour/inert-background.ts'
import { classes } from '../classes.ts'
import { PlainButton } from '../plain-button.tsx'

interface SelectProps<Value extends string> {
  /** What is chosen here, for screen readers. The screen itself shows a text beside the select. */
  label: string
  value: Value
  options: readonly { value: Value; label: string }[]
  onChange: (value: Value) => void
  disabled?: boolean
  /** Without a border, for a select inside a row or a sentence. */
  quiet?: boolean
  className?: string
}

/** The arrow at the top and bottom of a list that is too long for the window. It scrolls while the pointer is over it. */
const SCROLL_ARROW = 'flex h-5 items-center justify-center text-muted'

export function Select<Value extends string>({
  label,
  value,
  options,
  onChange,
  disabled,
  quiet,
  className,
}: SelectProps<Value>) {
  // The library gets positions instead of values, because it takes an empty value, such as that of "Automatic", for "nothing
  // chosen".
  const chosen = options.findIndex((option) => option.value === value)
  // The library draws the whole list even while it is closed. Most lists of a page are never opened, so each is drawn only once
  // the select has had the focus or the pointer over it.
  const [isUsed, setUsed] = useState(false)
  const use = () => setUsed(true)
  return (
    <Parts.Root
      value={chosen < 0 ? '' : String(chosen)}
      onValueChange={(position) => {
        const option = options[Number(position)]
        if (position !== '' && option) onChange(option.value)
      }}
      onOpenChange={use}
      disabled={disabled}
    >
      <Parts.Trigger
        asChild
        aria-label={label}
        onFocus={use}
        onPointerEnter={use}
        className={classes(
          'inline-flex h-7.5 max-w-full min-w-0 items-center justify-between rounded-md text-base transition-colors',
          'disabled:opacity-50',
          quiet
            ? 'gap-1 pr-1 pl-2 text-muted hover:bg-ink/6 hover:text-ink'
            : 'gap-2 border border-line bg-card pr-1.5 pl-2.5 text-ink shadow-card hover:bg-ink/4',
          className,
        )}
      >
        <PlainButton>
          <span className="truncate">
            <Parts.Value>{options[chosen]?.label}</Parts.Value>
          </span>
          <ChevronsUpDown size={13} className="shrink-0 text-faint" aria-hidden />
        </PlainButton>
      </Parts.Trigger>
      {isUsed && (
        <Parts.Portal>
          <Parts.Content
            position="popper"
            sideOffset={4}
            collisionPadding={8}
            className="z-menu max-h-(--radix-select-content-available-height) min-w-(--radix-select-trigger-width) max-w-80 animate-appear overflow-hidden rounded-lg bg-card p-1 shadow-float"
          >
            <InertBackground />
            <Parts.ScrollUpButton className={SCROLL_ARROW}>
              <ChevronUp size={14} aria-hidden />
            </Parts.ScrollUpButton>
            <Parts.Viewport>
              {options.map((option, position) => (
                <Parts.Item
                  key={option.value}
                  value={String(position)}
                  className="flex h-7 items-center gap-2 rounded-md pr-3 pl-2 text-base text-ink outline-none data-highlighted:bg-ink/7"
                >
                  <span className="w-3.5 shrink-0">
                    <Parts.ItemIndicator>
                      <Check size={14} aria-hidden />
                    </Parts.ItemIndicator>
                  </span>
                  <span className="truncate">
                    <Parts.ItemText>{option.label}</Parts.ItemText>
                  </span>
                </Parts.Item>
              ))}
            </Parts.Viewport>
            <Parts.ScrollDownButton className={SCROLL_ARROW}>
              <ChevronDown size={14} aria-hidden />
            </Parts.ScrollDownButton>
          </Parts.Content>
        </Parts.Portal>
      )}
    </Parts.Root>
  )
}
