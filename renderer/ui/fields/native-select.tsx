// A select for small windows. The system draws its list, which may be larger than the window. In the main window, use `Select`.

import { ChevronsUpDown } from 'lucide-react'

interface NativeSelectProps<Value extends string> {
  /** What is chosen here, for a screen reader. */
  label: string
  value: Value
  options: readonly { value: Value; label: string }[]
  onChange: (value: Value) => void
  disabled?: boolean
  title?: string
}

export function NativeSelect<Value extends string>({
  label,
  value,
  options,
  onChange,
  disabled,
  title,
}: NativeSelectProps<Value>) {
  return (
    <span title={title} className="relative inline-flex min-w-0 text-muted">
      <select
        aria-label={label}
        value={value}
        disabled={disabled}
        onChange={(event) => onChange(event.target.value as Value)}
        className="field-sizing-content h-6.5 max-w-full min-w-0 appearance-none truncate rounded-md bg-transparent pr-5.5 pl-2 text-base transition-colors enabled:hover:bg-ink/6 enabled:hover:text-ink disabled:opacity-45"
      >
        {options.map((option) => (
          <option key={option.value} value={option.value} className="bg-card text-ink">
            {option.label}
          </option>
        ))}
      </select>
      <ChevronsUpDown
        size={12}
        className="pointer-events-none absolute top-1/2 right-1.5 -translate-y-1/2 text-faint"
        aria-hidden
      />
    </span>
  )
}
