// A switch for a setting that takes effect at once. For a choice that is sent with a form, or a task that gets done, use a
// checkbox.

import { classes } from '../classes.ts'
import { PlainButton } from '../plain-button.tsx'

interface ToggleProps {
  /** What is switched on and off, for screen readers. */
  label: string
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  className?: string
}

export function Toggle({ label, checked, onChange, disabled, className }: ToggleProps) {
  return (
    <PlainButton
      role="switch"
      aria-label={label}
      aria-checked={checked}
      onClick={() => onChange(!checked)}
      disabled={disabled}
      className={classes(
        'group relative h-4.5 w-7.5 shrink-0 rounded-full bg-ink/20 transition-colors aria-checked:bg-success disabled:opacity-45',
        className,
      )}
    >
      <span className="absolute top-0.5 left-0.5 size-3.5 rounded-full bg-white shadow-card transition-transform group-aria-checked:translate-x-3" />
    </PlainButton>
  )
}
