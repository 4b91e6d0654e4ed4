// A checkbox for a choice that is sent with a form. For a setting that takes effect at once, use `Toggle`.

import type { ReactNode } from 'react'

interface CheckBoxProps {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  children: ReactNode
}

export function CheckBox({ checked, onChange, disabled, children }: CheckBoxProps) {
  return (
    <label className="flex items-start gap-2 py-0.75 has-aria-disabled:opacity-50">
      <input
        type="checkbox"
        checked={checked}
        // The browser would take the keyboard's focus away from a disabled box, with which the user may just have sent the form.
        aria-disabled={disabled}
        onChange={(event) => disabled || onChange(event.target.checked)}
        className="mt-0.75 size-3.5 shrink-0 accent-ink"
      />
      <span className="min-w-0">{children}</span>
    </label>
  )
}
