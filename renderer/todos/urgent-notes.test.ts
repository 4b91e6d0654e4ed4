/*
 * Checks which notes the strip picks, in what order, and how many it reports as left over.
 */
import { expect, test } from 'vitest'
import { stickyNote } from '../testing/sticky-note.ts'
import { stripNotes } from './urgent-notes.ts'

const now = new Date(2026, 8, 29, 10, 0)

test('the strip shows what is due soon, then the newest open notes, and counts the others', () => {
  const open = [1, 2, 3, 4].map((id) => stickyNote(id))
  const others = [stickyNote(5, { doneAt: 1 }), stickyNote(6, { dueDate: '2026-09-26' })]
  const overdue = stickyNote(7, { dueDate: '2026-09-27' })

  expect(stripNotes([...open, ...others], now)).toMatchObject({ more: 0 })
  // Note 5 is done and 6 is three days overdue, so both are left out. Five remain for four places:
  // 7 leads, and 1 is counted in `more`.
  const { shown, more } = stripNotes([...open, ...others, overdue], now)
  expect([shown.map((todo) => todo.id), more]).toEqual([['7', '4', '3', '2'], 1])
  // The ids are 20, 19 and 18. The undated note sorts at 7.5 days, after 19 (3 days) and before 20
  // (months away).
  const due = ['2027-05-01', '2026-10-02', '2026-09-30'].map((dueDate, at) =>
    stickyNote(20 - at, { dueDate }),
  )
  expect(stripNotes([...due, stickyNote(1)], now).shown.map((todo) => todo.id)).toEqual([
    '18',
    '19',
    '1',
    '20',
  ])
})
