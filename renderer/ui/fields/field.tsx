// A field for one line of text (`TextField`) or for several (`TextArea`), with a label, and a hint or an error below it. Make it
// `readOnly` while its text is being sent: `disabled` would take the keyboard's focus away.

import { type ComponentProps, type ReactNode, useId } from 'react'
import { classes } from '../classes.ts'

interface Labelled {
  label: string
  /** The label is only for screen readers, because the surroundings already show what to type here. */
  hideLabel?: boolean
  hint?: ReactNode
  /** Replaces the hint and marks the field as wrong. */
  error?: string | null
}

const BOX =
  'w-full rounded-md border border-line bg-card px-2.5 text-base text-ink shadow-card transition-colors ' +
  'hover:border-ink/25 focus:border-ink/45 focus:outline-3 focus:outline-offset-0 focus:outline-ink/10 ' +
  'read-only:opacity-50 aria-invalid:border-danger aria-invalid:focus:outline-danger/15'

export function TextField({
  label,
  hideLabel,
  hint,
  error,
  icon,
  className,
  ...input
}: Labelled & ComponentProps<'input'> & { icon?: ReactNode }) {
  const id = useId()
  return (
    <Frame {...{ id, label, hideLabel, hint, error, className }}>
      <span className="relative block">
        {icon && (
          <span className="pointer-events-none absolute inset-y-0 left-2.5 flex items-center text-faint">
            {icon}
          </span>
        )}
        <input
          type="text"
          {...input}
          id={id}
          aria-invalid={error ? true : undefined}
          aria-describedby={error || hint ? `${id}-note` : undefined}
          className={classes(BOX, 'h-7.5', !!icon && 'pl-8')}
        />
      </span>
    </Frame>
  )
}

/** Grows with its text, and is at least `rows` lines high. */
export function TextArea({
  label,
  hideLabel,
  hint,
  error,
  className,
  rows = 3,
  ...area
}: Labelled & ComponentProps<'textarea'>) {
  const id = useId()
  return (
    <Frame {...{ id, label, hideLabel, hint, error, className }}>
      <textarea
        rows={rows}
        {...area}
        id={id}
        aria-invalid={error ? true : undefined}
        aria-describedby={error || hint ? `${id}-note` : undefined}
        className={classes(BOX, 'field-sizing-content block max-h-80 resize-none py-1.5')}
        style={{ minHeight: `calc(${rows} * var(--text-base--line-height) + 14px)` }}
      />
    </Frame>
  )
}

function Frame({
  id,
  label,
  hideLabel,
  hint,
  error,
  className,
  children,
}: Labelled & { id: string; className?: string; children: ReactNode }) {
  return (
    // The hidden label is positioned absolutely. Without `relative` here, it could lie outside the window and make it scroll.
    <div className={classes('relative min-w-0', className)}>
      <label htmlFor={id} className={hideLabel ? 'sr-only' : 'mb-1.5 block text-sm font-medium text-ink'}>
        {label}
      </label>
      {children}
      {(error || hint) && (
        // An error is an alert, because it may appear after the user has left the field.
        <p
          id={`${id}-note`}
          role={error ? 'alert' : undefined}
          className={classes('mt-1.5 text-sm', error ? 'text-danger' : 'text-muted')}
        >
          {error || hint}
        </p>
      )}
    </div>
  )
}
