// Knows which of the user's Google calendars are shown, and lets the user change that.

import { create } from 'zustand'
import type { CalendarChoice } from '../../../src/shared/contract/calendar.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { newestOnly } from '../../app/late-answers.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { loadEvents } from './linked-calendar.ts'

/** Null while the list is being read; empty if it could not be read. */
export const useGoogleCalendars = create<{ calendars: CalendarChoice[] | null }>(() => ({ calendars: null }))

/**
 * Loading and toggling share this, so that starting either one makes the pending answer of the
 * other outdated.
 */
const begin = newestOnly()

export async function loadCalendars(): Promise<void> {
  const isNewest = begin()
  useGoogleCalendars.setState({ calendars: null })
  // A failure becomes an empty list, which ends the loading state that null stands for.
  const calendars = await ombrel.calendar.calendars().catch(() => [])
  if (isNewest()) useGoogleCalendars.setState({ calendars })
}

const NOT_SAVED = {
  en: "Couldn't save which calendars you chose — try again.",
  zh: '没能保存你选的日历——再试一次。',
}

export async function toggleCalendar(id: string): Promise<void> {
  const toggled = useGoogleCalendars.getState().calendars?.find((calendar) => calendar.id === id)
  // Nothing can be toggled before the list is read, and the primary calendar can't be toggled at
  // all.
  if (!toggled || toggled.primary) return
  const isNewest = begin()
  // Must come before `chosen` is read from the store, which then includes the change. With Family
  // on and Team just ticked, both ids are sent; the primary one is left out.
  turn(id, !toggled.on)
  const chosen = useGoogleCalendars
    .getState()
    .calendars!.filter((calendar) => calendar.on && !calendar.primary)
  try {
    const calendars = await ombrel.calendar.setCalendars(chosen.map((calendar) => calendar.id))
    if (isNewest()) useGoogleCalendars.setState({ calendars })
    void loadEvents()
  } catch {
    // Puts back only this calendar, so that changes made to others meanwhile stay.
    turn(id, toggled.on)
    showActionToast(textIn(languageNow(), NOT_SAVED), 'error')
  }
}

function turn(id: string, on: boolean) {
  useGoogleCalendars.setState(({ calendars }) => ({
    calendars: (calendars ?? []).map((calendar) => (calendar.id === id ? { ...calendar, on } : calendar)),
  }))
}
