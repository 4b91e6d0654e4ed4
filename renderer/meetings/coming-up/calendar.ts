// The calendar that the user has linked and its next events. They outlive the screen, so that a return to it paints at
// once.

import { create } from 'zustand'
import type { CalendarSource, UpcomingResult } from '../../../src/shared/contract/calendar.ts'
import { friendlyError } from '../../app/error-text.ts'
import { newestOnly } from '../../app/late-answers.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'

interface Calendar {
  /** null until the core told it. */
  source: CalendarSource | null
  upcoming: UpcomingResult | null
  isLoading: boolean
}

export const useCalendar = create<Calendar>(() => ({ source: null, upcoming: null, isLoading: false }))

const begin = newestOnly()

/** So often the core asks the calendar anew. */
const AGAIN_MS = 5 * 60_000

/** Shows the calendar, and keeps it up to date: windows stay open for days. Answers the function that ends it. */
export function followCalendar(): () => void {
  void showCalendar()
  const timer = setInterval(lookAgain, AGAIN_MS)
  return () => clearInterval(timer)
}

/** Asks which calendar is linked, and for its events. */
export async function showCalendar(): Promise<void> {
  const isNewest = begin()
  const source = await ombrel.calendar.getSource().catch(() => 'off' as const)
  if (!isNewest()) return
  useCalendar.setState({ source })
  if (source !== 'off') await loadEvents()
}

/** `refresh` asks the calendar itself in place of what the core still knows. */
export async function loadEvents({ refresh = false } = {}): Promise<void> {
  const isNewest = begin()
  useCalendar.setState({ isLoading: true })
  const upcoming = await (refresh ? ombrel.calendar.refresh() : ombrel.calendar.upcoming()).catch(failure)
  if (isNewest()) useCalendar.setState({ upcoming, isLoading: false })
}

/** Nobody has asked for it: while the calendar can't be read, what is known of it stays. */
async function lookAgain(): Promise<void> {
  const before = useCalendar.getState()
  const upcoming = await ombrel.calendar.upcoming().catch(failure)
  if (useCalendar.getState() === before && !upcoming.error) useCalendar.setState({ upcoming })
}

function failure(error: unknown): UpcomingResult {
  const text = friendlyError(error, 'Ombrel could not reach your calendar just now — try again.')
  return { source: 'off', events: [], error: text }
}

export async function choose(source: CalendarSource): Promise<void> {
  begin()
  const before = useCalendar.getState()
  useCalendar.setState({ source, upcoming: null, isLoading: false })
  try {
    await ombrel.calendar.setSource(source)
  } catch {
    useCalendar.setState(before)
    showActionToast("Couldn't save which calendar you chose — try again.", 'error')
    return
  }
  if (source !== 'off') await loadEvents()
}
