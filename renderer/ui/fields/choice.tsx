// Shows a few choices side by side, of which the user makes one. For more than fit there, use `Select`.

import { type ReactNode, useId } from 'react'
import { classes } from '../classes.ts'

const LOOKS = {
  /** For the parts of a screen, and for two to four short choices. */
  bar: {
    all: 'inline-flex max-w-full gap-0.5 rounded-md bg-ink/6 p-0.5',
    each: 'h-6.5 items-center rounded-sm px-3 text-muted has-checked:bg-card has-checked:font-medium has-checked:text-ink has-checked:shadow-card has-enabled:hover:text-ink dark:has-checked:bg-ink/14',
  },
  /** For choices that may need several lines. */
  chips: {
    all: 'flex min-w-0 flex-wrap gap-1',
    each: 'h-6.5 max-w-full items-center gap-1.5 rounded-md bg-ink/6 px-2 text-muted has-checked:bg-ink has-checked:font-medium has-checked:text-surface has-[:enabled:not(:checked)]:hover:text-ink',
  },
  /** For choices that each need a sentence of explanation. */
  cards: {
    all: 'grid gap-1.5',
    each: 'items-start gap-2.5 rounded-md border border-line px-3 py-2 font-medium text-ink has-checked:border-ink/45 has-checked:bg-ink/4 has-enabled:hover:bg-ink/4',
  },
}

interface Option<Value> {
  value: Value
  label: ReactNode
  icon?: ReactNode
  /** What the choice means. Only cards have room for it. */
  about?: string
  /** Why it can't be chosen, for instance. */
  title?: string
  disabled?: boolean
}

interface ChoiceProps<Value> {
  /** What is chosen here, for screen readers. */
  label: string
  /** Null while nothing is chosen. */
  value: Value | null
  options: readonly Option<Value>[]
  /** Also called when the user clicks on what is chosen already. */
  onChange: (value: Value) => void
  look?: keyof typeof LOOKS
  className?: string
}

export function Choice<Value extends string | null>({
  label,
  value,
  options,
  onChange,
  look = 'bar',
  className,
}: ChoiceProps<Value>) {
  const name = useId()
  const { all, each } = LOOKS[look]
  return (
    <div role="radiogroup" aria-label={label} className={classes(all, className)}>
      {options.map((option) => (
        <label
          key={option.value}
          title={option.title}
          className={classes(
            'relative flex min-w-0 transition-colors has-[:disabled:not(:checked)]:opacity-45',
            each,
          )}
        >
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            disabled={option.disabled}
            // The browser also sends a click for the arrow keys, and unlike a change for what is chosen already.
            onClick={() => onChange(option.value)}
            onChange={() => {}}
            // In a form, Enter would send it.
            onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
            className="peer absolute inset-0 appearance-none rounded-[inherit]"
          />
          {look === 'cards' && (
            <span
              aria-hidden
              className="mt-0.75 size-3.5 shrink-0 rounded-full border border-faint peer-checked:border-4 peer-checked:border-ink"
            />
          )}
          {option.icon}
          <span className="min-w-0">
            <span className="block truncate">{option.label}</span>
            {option.about && (
              <span className="block text-sm font-normal text-pretty text-muted">{option.about}</span>
            )}
          </span>
        </label>
      ))}
    </div>
  )
}
