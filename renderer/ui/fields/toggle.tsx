// A switch for a setting that takes effect at once. For a choice that is sent with a form, or a task that gets done, use a
// checkbox.

import * as Switch from 'radix-ui/switch'
import { classes } from '../classes.ts'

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
    <Switch.Root
      aria-label={label}
      checked={checked}
      onCheckedChange={onChange}
      disabled={disabled}
      className={classes(
        'relative h-4.5 w-7.5 shrink-0 rounded-full bg-ink/20 transition-colors data-[state=checked]:bg-success disabled:opacity-45',
        className,
      )}
    >
      <Switch.Thumb className="absolute top-0.5 left-0.5 size-3.5 rounded-full bg-white shadow-card transition-transform data-[state=checked]:translate-x-3" />
    </Switch.Root>
  )
}
