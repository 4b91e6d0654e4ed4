import { LinkButton } from '../../ui/link-button.tsx'
import { Popover } from '../../ui/overlays/popover.tsx'
import { loadCalendars, toggleCalendar, useGoogleCalendars } from './google-calendars.ts'

/** Lets the user choose the Google calendars whose meetings are shown. */
export function CalendarsPopover() {
  return (
    <Popover
      label="Google calendars"
      trigger={<LinkButton>calendars</LinkButton>}
      onOpen={() => void loadCalendars()}
      align="end"
      className="w-76"
    >
      <p className="mb-2 text-sm text-muted">
        Your own calendar is always read. Tick a shared calendar to see its meetings here too.
      </p>
      <Calendars />
    </Popover>
  )
}

function Calendars() {
  const calendars = useGoogleCalendars((known) => known.calendars)
  if (!calendars) return <p className="text-muted">Loading…</p>
  if (!calendars.length) {
    return <p className="text-muted">Couldn’t list your calendars — try again in a moment.</p>
  }
  return (
    <ul>
      {calendars.map(({ id, name, primary, on }) => (
        <li key={id}>
          <label className="flex min-h-7 items-center gap-2">
            <input
              type="checkbox"
              checked={on}
              disabled={primary}
              onChange={() => void toggleCalendar(id)}
              className="size-3.5 shrink-0 accent-ink"
            />
            <span className="min-w-0 truncate">{name}</span>
            {primary && <span className="text-sm text-faint">always</span>}
          </label>
        </li>
      ))}
    </ul>
  )
}
