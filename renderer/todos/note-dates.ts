// What the days on which sticky notes are due or were written mean: for the notes themselves, and for which of them Home shows.

import type { Todo } from '../../src/shared/contract/todos.ts'
import { shortDateIn } from '../../src/shared/dates/day-labels.ts'
import { type DueBadge, dueLabel } from '../../src/shared/dates/due-dates.ts'
import { type InterfaceLanguage, textIn } from '../../src/shared/interface-language.ts'
import { localDateStamp } from '../../src/shared/text.ts'
import { languageOfOpening } from '../../src/shared/words/language-of-text.ts'

/** Returns the due day as text, in the language of the note. Returns null for a note without a due day. */
export function noteDue({ dueDate, dueTime, text }: Todo, now: Date): DueBadge | null {
  return dueDate ? dueLabel(dueDate, dueTime, languageOfOpening(text), now) : null
}

/** Returns the day on which a note was written: "today" or "Sep 29". */
export function stickyDate(ts: number, now: Date, language: InterfaceLanguage): string {
  const written = new Date(ts)
  if (localDateStamp(written) === localDateStamp(now)) return textIn(language, { en: 'today', zh: '今天' })
  return shortDateIn(language, ts)
}

/** The strip on Home has room for a few notes only. */
const STRIP_NOTES = 4
const LONG_OVERDUE_DAYS = -3

/** Returns the newest open notes, and how many others there are. Leaves out notes that have been overdue for days. */
export function stripNotes(todos: Todo[], now: Date): { shown: Todo[]; more: number } {
  const eligible = todos
    .filter((todo) => !todo.doneAt && (noteDue(todo, now)?.days ?? 0) > LONG_OVERDUE_DAYS)
    .sort((one, other) => other.createdAt - one.createdAt)
  return { shown: eligible.slice(0, STRIP_NOTES), more: Math.max(0, eligible.length - STRIP_NOTES) }
}
