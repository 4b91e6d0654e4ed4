/*
 * Renders day groups as sections with one row per event, cut down by `collapse` until the user
 * expands the list. At most one event object is marked as recorded: it is looked up in `events` by
 * the title and start of the live session, then compared by identity with the events of the
 * groups. Both props must therefore hold the same objects, not copies.
 */
import { useState } from 'react'
import type { CalendarEvent } from '../../../src/shared/contract/calendar.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { useApp } from '../../app/store.ts'
import { useLanguage } from '../../ui/language.ts'
import { collapse, type DayGroup } from './day-groups.ts'
import { recordedEvent } from './event-labels.ts'
import { EventRow } from './event-row.tsx'

interface EventListProps {
  events: CalendarEvent[]
  /** The events that are not over yet. */
  groups: DayGroup[]
  now: Date
}

/** Lists the events of the linked calendar by day. Later days are hidden until the user expands the list. */
export function EventList({ events, groups, now }: EventListProps) {
  const [isExpanded, setExpanded] = useState(false)
  const language = useLanguage()
  // A session counts only while the live state says that it is recording. Otherwise this is null,
  // and no row is marked.
  const session = useApp(({ live }) => (live?.state.recording ? live.state.session : null))
  // Searches `events` instead of the groups, which leave out what is over. A meeting that runs
  // past its end can so still match its own event, and not a later one of the series.
  const recorded = session && recordedEvent(events, session)
  const { shown, more } = collapse(groups, language)
  return (
    <>
      {(isExpanded ? groups : shown).map((group) => (
        <section key={group.day} aria-label={group.label} className="border-t border-line first:border-t-0">
          <h3 className="px-4 pt-3 text-sm font-medium text-faint">{group.label}</h3>
          <ul className="pb-1.5">
            {group.events.map((event) => (
              <EventRow
                key={[event.startISO, event.title, event.id].join()}
                event={event}
                isRecorded={event === recorded}
                now={now}
              />
            ))}
          </ul>
        </section>
      ))}
      {more && (
        <button
          type="button"
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
          className="block w-full truncate rounded-b-lg border-t border-line px-4 py-2 text-left text-sm text-muted transition-colors hover:bg-ink/4 hover:text-ink"
        >
          {isExpanded ? textIn(language, { en: 'Show less', zh: '收起' }) : more}
        </button>
      )}
    </>
  )
}
