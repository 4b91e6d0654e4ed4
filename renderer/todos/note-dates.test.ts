/*
 * Checks the day texts of notes and the choice of notes for the strip. The functions take the time
 * as an argument, so a fixed `now`, 10:00 on 29 September 2026, is enough and no clock is faked.
 */
import { expect, test } from 'vitest'
import type { Todo } from '../../src/shared/contract/todos.ts'
import { noteDue, stickyDate, stripNotes } from './note-dates.ts'

/** Returns a note. One with a higher number is newer. */
function stickyNote(id: number, more: Partial<Todo> = {}): Todo {
  return { id: String(id), text: 'Do it', createdAt: id, hue: 0, source: 'manual', ...more }
}

const now = new Date(2026, 8, 29, 10, 0)

test('the due day of a note is written in the language of the note', () => {
  expect(noteDue(stickyNote(1, { text: '交报告', dueDate: '2026-09-30' }), now)?.text).toBe('明天')
  expect(noteDue(stickyNote(1, { text: 'Ask 王芳 about OKRs', dueDate: '2026-09-30' }), now)?.text).toBe(
    'Tomorrow',
  )
  // Latin letters at the start don't make the note English.
  expect(noteDue(stickyNote(1, { text: 'OKR 发给 Lena', dueDate: '2026-09-30' }), now)?.text).toBe('明天')
  expect(noteDue(stickyNote(1), now)).toBeNull()
})

test('a note says on which day it was written', () => {
  expect(stickyDate(new Date(2026, 8, 29, 0, 5).getTime(), now, 'en')).toBe('today')
  // Only ten hours before `now`, but on another calendar day.
  expect(stickyDate(new Date(2026, 8, 28, 23, 55).getTime(), now, 'en')).toBe('Sep 28')
})

test('the strip shows the newest open notes, and counts the others', () => {
  const open = [1, 2, 3, 4].map((id) => stickyNote(id))
  // Note 5 is done. Note 6 is three days overdue, and -3 is not above the limit of -3, so both are
  // left out.
  const others = [stickyNote(5, { doneAt: 1 }), stickyNote(6, { dueDate: '2026-09-26' })]
  const overdue = stickyNote(7, { dueDate: '2026-09-27' })

  expect(stripNotes([...open, ...others], now)).toMatchObject({ more: 0 })
  const { shown, more } = stripNotes([...open, ...others, overdue], now)
  // Note 7 is two days overdue and still counts. That makes five notes: the newest four are shown
  // and note 1 is the other.
  expect([shown.map((todo) => todo.id), more]).toEqual([['7', '4', '3', '2'], 1])
})
