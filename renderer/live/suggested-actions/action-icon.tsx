/*
 * Draws the icon for the type of a suggestion, hidden from screen readers; the table needs an
 * entry for each type.
 */
import { AlarmClock, CalendarPlus, StickyNote } from 'lucide-react'
import type { LiveActionSuggestion } from '../../../src/shared/contract/live-actions.ts'

const ICONS = { meeting: CalendarPlus, remind: AlarmClock, todo: StickyNote }

export function ActionIcon({ type }: Pick<LiveActionSuggestion, 'type'>) {
  const Icon = ICONS[type]
  return <Icon size={13} aria-hidden className="shrink-0 text-accent" />
}
