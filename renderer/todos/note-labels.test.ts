/*
 * Checks the due text and the writing day of a note against a fixed `now`, 10:00 on 29 September
 * 2026.
 */
import { expect, test } from 'vitest'
import { stickyNote } from '../testing/sticky-note.ts'
import { noteDue, stickyDate } from './note-labels.ts'

const now = new Date(2026, 8, 29, 10, 0)

test('the due day of a note is written in the language of the note', () => {
  expect(noteDue(stickyNote(1, { text: '交报告', dueDate: '2026-09-30' }), now)?.text).toBe('明天')
  expect(noteDue(stickyNote(1, { text: 'Ask 王芳 about OKRs', dueDate: '2026-09-30' }), now)?.text).toBe(
    'Tomorrow',
  )
  expect(noteDue(stickyNote(1, { text: 'OKR 发给 Lena', dueDate: '2026-09-30' }), now)?.text).toBe('明天')
  // Without a due day there is no label at all, not an empty one.
  expect(noteDue(stickyNote(1), now)).toBeNull()
})

test('a note says on which day it was written', () => {
  expect(stickyDate(new Date(2026, 8, 29, 0, 5).getTime(), now, 'en')).toBe('today')
  // Just ten hours earlier, but the calendar day decides, so the date is shown.
  expect(stickyDate(new Date(2026, 8, 28, 23, 55).getTime(), now, 'en')).toBe('Sep 28')
})
