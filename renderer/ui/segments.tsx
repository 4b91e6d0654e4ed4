// Two to four short choices side by side, for a filter or for the parts of a screen.

import * as RadioGroup from 'radix-ui/radio-group'
import type { ReactNode } from 'react'
import { classes } from './classes.ts'

interface SegmentsProps<Value extends string> {
  /** What is chosen here, for screen readers. */
  label: string
  value: Value
  options: readonly { value: Value; label: ReactNode }[]
  onChange: (value: Value) => void
  className?: string
}

export function Segments<Value extends string>({
  label,
  value,
  options,
  onChange,
  className,
}: SegmentsProps<Value>) {
  return (
    <RadioGroup.Root
      aria-label={label}
      orientation="horizontal"
      value={value}
      onValueChange={(next) => onChange(next as Value)}
      className={classes('inline-flex max-w-full gap-0.5 rounded-md bg-ink/6 p-0.5', className)}
    >
      {options.map((option) => (
        <RadioGroup.Item
          key={option.value}
          value={option.value}
          className="h-6.5 min-w-0 truncate rounded-sm px-3 text-base text-muted transition-colors hover:text-ink data-[state=checked]:bg-card data-[state=checked]:font-medium data-[state=checked]:text-ink data-[state=checked]:shadow-card dark:data-[state=checked]:bg-ink/14"
        >
          {option.label}
        </RadioGroup.Item>
      ))}
    </RadioGroup.Root>
  )
}
