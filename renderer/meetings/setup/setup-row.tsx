import { type ReactNode, useId } from 'react'

/** A row of the dialog: a label, and beside it the controls that belong to it. */
export function SetupRow({ label, children }: { label: string; children: ReactNode }) {
  const id = useId()
  return (
    <fieldset
      aria-labelledby={id}
      className="grid grid-cols-[126px_1fr] gap-x-3 max-sm:grid-cols-1 max-sm:gap-y-1"
    >
      <span id={id} className="pt-1.5 text-sm text-muted">
        {label}
      </span>
      <div className="flex min-h-7.5 min-w-0 flex-wrap items-center gap-1">{children}</div>
    </fieldset>
  )
}
