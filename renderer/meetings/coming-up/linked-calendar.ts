// Knows which calendar the user has linked, and its next events. Both are kept when the user leaves the screen, so that they are
// shown at once the next time.

import { create } from 'zustand'
import type { CalendarSource, UpcomingResult } from '../../../src/shared/contract/calendar.ts'
import { friendlyError } from '../../app/error-text.ts'
import { newestOnly } from '../../app/late-answers.ts'
import { recallText, rememberText } from '../../app/remembered.ts'
import { together } from '../../app/subscriptions.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'

interface Calendar {
  /** The linked calendar, or "off"; null until the core has told it for the first time. */
  source: CalendarSource | null
  upcoming: UpcomingResult | null
  isLoading: boolean
}

/** Remembered, so that screens keep room for the events from the beginning. */
const SOURCE_KEY = 'ombrel.calendar'

export const useCalendar = create<Calendar>(() => ({
  source: recallText(SOURCE_KEY) as CalendarSource | null,
  upcoming: null,
  isLoading: false,
}))
useCalendar.subscribe(({ source }) => rememberText(SOURCE_KEY, source))

const begin = newestOnly()

const TEXTS = {
  en: {
    unreached: 'Ombrel could not reach your calendar just now — try again.',
    notSaved: "Couldn't save which calendar you chose — try again.",
  },
  zh: { unreached: 'Ombrel 刚才没能读到你的日历——再试一次。', notSaved: '没能保存你选的日历——再试一次。' },
}

/** The core reads the calendar again at most this often. */
const AGAIN_MS = 5 * 60_000
const AFTER_FAILURE_MS = 10_000

/** Shows the calendar and keeps it up to date, since windows stay open for days. Returns the function that ends this. */
export function followCalendar(): () => void {
  void showCalendar()
  const timers = [
    setInterval(lookAgain, AGAIN_MS),
    setInterval(() => isUnread() && lookAgain(), AFTER_FAILURE_MS),
  ]
  return together(ombrel.account.onConnectionsChanged(startAnew), () => timers.forEach(clearInterval))
}

/** Whether the calendar could not be read, although the user is signed in. Its helper may only be starting. */
function isUnread(): boolean {
  const { error } = useCalendar.getState().upcoming ?? {}
  return error !== undefined && error !== 'not_connected' && error !== 'expired'
}

/** The user may have signed in to another Google account, whose calendar has other events. */
function startAnew(): void {
  if (useCalendar.getState().source !== 'google') return
  useCalendar.setState({ upcoming: null })
  void loadEvents()
}

/** Reads only which calendar is linked, for a part of the window that doesn't show the events. */
export async function readSource(): Promise<void> {
  const before = useCalendar.getState().source
  const source = await ombrel.calendar.getSource().catch(() => before)
  // The user may have chosen another one meanwhile.
  if (useCalendar.getState().source === before) useCalendar.setState({ source })
}

/** Reads which calendar is linked, and its events. */
export async function showCalendar(): Promise<void> {
  const isNewest = begin()
  const source = await ombrel.calendar.getSource().catch(() => 'off' as const)
  if (!isNewest()) return
  useCalendar.setState({ source })
  if (source !== 'off') await loadEvents()
}

/** Reads the events that the core knows, or with `refresh` those that are in the calendar now. */
export async function loadEvents({ refresh = false } = {}): Promise<void> {
  const isNewest = begin()
  useCalendar.setState({ isLoading: true })
  const upcoming = await (refresh ? ombrel.calendar.refresh() : ombrel.calendar.upcoming()).catch(failure)
  if (isNewest()) useCalendar.setState({ upcoming, isLoading: false })
}

/** Updates the events in the background. A failure isn't shown then, and the known events stay. */
async function lookAgain(): Promise<void> {
  const before = useCalendar.getState()
  const upcoming = await ombrel.calendar.upcoming().catch(failure)
  if (useCalendar.getState() === before && !upcoming.error) useCalendar.setState({ upcoming })
}

function failure(error: unknown): UpcomingResult {
  const text = friendlyError(error, TEXTS[languageNow()].unreached)
  return { source: 'off', events: [], error: text }
}

/** Links another calendar, or none with "off". */
export async function chooseCalendar(source: CalendarSource): Promise<void> {
  begin()
  const before = useCalendar.getState()
  useCalendar.setState({ source, upcoming: null, isLoading: false })
  try {
    await ombrel.calendar.setSource(source)
  } catch {
    useCalendar.setState(before)
    showActionToast(TEXTS[languageNow()].notSaved, 'error')
    return
  }
  if (source !== 'off') await loadEvents()
}
