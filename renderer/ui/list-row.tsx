import { type ReactNode, useId } from 'react'
import { classes } from './classes.ts'
import { PlainButton } from './plain-button.tsx'

interface ListRowProps {
  /** "div" where something else is the list item already. */
  as?: 'li' | 'div'
  /** Says what a click does while the pointer is over the row. */
  title?: string
  /** Nothing happens on a click. */
  disabled?: boolean
  onClick: () => void
  children: ReactNode
  /** What a click unfolds below the text; null while it is folded. Leave it out if a click does something else. */
  details?: ReactNode
  /** Buttons that show only while the pointer is in the row, or the user goes through it with the keyboard. */
  actions?: ReactNode
  /** Stands at the end of the row in any case. */
  end?: ReactNode
  className?: string
}

/** A row of a list that a click opens. It is as wide as the texts around it, and turns grey a little beyond them. */
export function ListRow({
  as: Row = 'li',
  details,
  actions,
  end,
  className,
  children,
  ...button
}: ListRowProps) {
  const id = useId()
  const unfolds = details !== undefined && { 'aria-expanded': details !== null, 'aria-controls': id }
  return (
    // If the row before it goes away, the focus comes to the row and not to one of its buttons.
    <Row
      tabIndex={Row === 'li' ? -1 : undefined}
      className={classes(
        'group -mx-2 flex items-start gap-1 rounded-md -outline-offset-2 transition-colors',
        actions || end ? 'pr-1' : null,
        !button.disabled && 'hover:bg-ink/4',
        className,
      )}
    >
      <div className="min-w-0 flex-1">
        <PlainButton
          {...button}
          {...unfolds}
          className="block w-full rounded-md px-2 py-1.5 text-left -outline-offset-2"
        >
          {children}
        </PlainButton>
        {unfolds && <div id={id}>{details}</div>}
      </div>
      {actions && (
        <span className="mt-1 flex shrink-0 opacity-0 focus-within:opacity-100 group-hover:opacity-100 group-focus-visible:opacity-100 group-has-focus-visible:opacity-100">
          {actions}
        </span>
      )}
      {end && <span className="mt-1 flex min-h-7.5 shrink-0 items-center">{end}</span>}
    </Row>
  )
}
