import type { KeyboardEvent } from 'react'

/** Moves the focus between the rows of a list, which are the elements with `data-row`. */
export function moveByArrows(event: KeyboardEvent<HTMLElement>): void {
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-row]')]
  const at = rows.indexOf(event.target as HTMLElement)
  const places: Record<string, number> = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: rows.length - 1 }
  const next = rows[places[event.key] ?? -1]
  if (at < 0 || !next) return
  event.preventDefault()
  next.focus()
}
