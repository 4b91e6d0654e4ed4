// The calendar that the user has linked and its next events. They outlive the screen, so that a return to it paints at
// once.

import { create } from 'zustand'
import type { CalendarSource, UpcomingResult } from '../../../src/shared/contract/calendar.ts'
import { friendlyError } from '../../app/error-text.ts'
import { ombrel } from '../../ombrel.ts'

interface Calendar {
  /** null until the core told it. */
  source: CalendarSource | null
  upcoming: UpcomingResult | null
  isLoading: boolean
}

export const useCalendar = create<Calendar>(() => ({ source: null, upcoming: null, isLoading: false }))

/** Only what the newest of them brings counts. */
let requests = 0

/** Asks which calendar is linked, and for its events. */
export async function showCalendar(): Promise<void> {
  requests += 1
  const request = requests
  const source = await ombrel.calendar.getSource().catch(() => 'off' as const)
  if (request !== requests) return
  useCalendar.setState({ source })
  if (source !== 'off') await loadEvents()
}

/** `refresh` asks the calendar itself in place of what the core still knows. */
export async function loadEvents({ refresh = false } = {}): Promise<void> {
  requests += 1
  const request = requests
  useCalendar.setState({ isLoading: true })
  const upcoming = await (refresh ? ombrel.calendar.refresh() : ombrel.calendar.upcoming()).catch(failure)
  if (request === requests) useCalendar.setState({ upcoming, isLoading: false })
}

function failure(error: unknown): UpcomingResult {
  const text = friendlyError(error, 'Ombrel could not reach your calendar just now — try again.')
  return { source: 'off', events: [], error: text }
}

export async function choose(source: CalendarSource): Promise<void> {
  requests += 1
  useCalendar.setState({ source, upcoming: null, isLoading: false })
  await ombrel.calendar.setSource(source).catch(() => {})
  if (source !== 'off') await loadEvents()
}
