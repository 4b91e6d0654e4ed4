/*
 * Offers a list of Google calendars to tick in a popover. Opening it starts `loadCalendars`, and
 * the list draws whatever the `useGoogleCalendars` store holds, so the two parts meet only in that
 * store. A tick likewise goes to `toggleCalendar`, and the box follows the `on` of the store.
 */
import { CheckBox } from '../../ui/fields/check-box.tsx'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { Popover } from '../../ui/overlays/popover.tsx'
import { loadCalendars, toggleCalendar, useGoogleCalendars } from './google-calendars.ts'

const TEXTS = {
  en: {
    title: 'Google calendars',
    open: 'calendars',
    intro: 'Your own calendar is always read. Tick a shared calendar to see its meetings here too.',
    loading: 'Loading…',
    failed: 'Couldn’t list your calendars — try again in a moment.',
    always: 'always',
  },
  zh: {
    title: 'Google 日历',
    open: '选日历',
    intro: '你自己的日历总会读取。勾选共享日历，它的会议也会出现在这里。',
    loading: '加载中…',
    failed: '没能列出你的日历——过一会儿再试。',
    always: '总是显示',
  },
}

/** Lets the user choose the Google calendars whose meetings are shown. */
export function CalendarsPopover() {
  const { title, open, intro } = TEXTS[useLanguage()]
  return (
    <Popover
      label={title}
      trigger={<LinkButton>{open}</LinkButton>}
      onOpen={() => void loadCalendars()}
      className="w-76"
    >
      <p className="mb-2 text-sm text-muted">{intro}</p>
      <Calendars />
    </Popover>
  )
}

function Calendars() {
  const { loading, failed, always } = TEXTS[useLanguage()]
  const calendars = useGoogleCalendars((known) => known.calendars)
  // No list yet means that it is still loading, while an empty list is shown as a failure. The
  // order matters, since `length` can't be read before there is a list.
  if (!calendars) return <p className="text-muted">{loading}</p>
  if (!calendars.length) {
    return <p className="text-muted">{failed}</p>
  }
  // The primary calendar can't be unticked: its box is disabled and the word "always" says why.
  return (
    <ul>
      {calendars.map(({ id, name, primary, on }) => (
        <li key={id}>
          <CheckBox checked={on} disabled={primary} onChange={() => void toggleCalendar(id)}>
            <span className="flex items-baseline gap-2">
              <span className="truncate">{name}</span>
              {primary && <span className="shrink-0 text-sm">{always}</span>}
            </span>
          </CheckBox>
        </li>
      ))}
    </ul>
  )
}
