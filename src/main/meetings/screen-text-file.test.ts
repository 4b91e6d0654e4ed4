/*
 * Checks how screen text is stored during a meeting and cleaned afterwards. One test goes through
 * the stored file, from `appendCapture` to `readScreenText`; the others hand strings straight to
 * the steps in between, which compare, judge and drop lines.
 */
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { storeMeeting } from '../../testing/stored-meeting.ts'
import { folderForId } from './meeting-folders.ts'
import {
  appendCapture,
  cleanScreenText,
  dropFrequentLines,
  isReadableScreenLine,
  lineKey,
  readScreenText,
} from './screen-text-file.ts'

useFreshHome()

test('times in a chat on the screen are not taken for the header of a capture', () => {
  const id = '2026-09-16/10-00-00_sync'
  storeMeeting(id)
  // With its brackets, the chat time would split the text into a second capture at 10:32.
  appendCapture(id, '[05:13] Zoom', ['[10:32] Anna: the budget is final', 'Quarterly budget'])
  const text = readScreenText(folderForId(id))
  expect(text).toContain('[05:13] Zoom\n10:32 Anna: the budget is final\nQuarterly budget')
})

test('lines that differ only in bullets, punctuation, spaces or case count as the same line', () => {
  expect(lineKey('• Get Monthly Order Detail')).toBe(lineKey('- get monthly  order Detail.'))
  expect(lineKey('  Ticket   List -')).toBe('ticketlist')
})

test.each([
  '• Get Monthly Order Detail',
  'Ticket List -',
  '- a Get Monthly Order Detail',
  '* Main Delivery',
  'Q3 revenue grew 12% year over year',
  "Don't wait",
  '下季度重点：仓库库存明细与盘点',
  '[05:13] Zoom Meeting',
])('%j is readable', (line) => {
  expect(isReadableScreenLine(line)).toBe(true)
})

// The lines fail at different checks: `8• 99298 M= 744:40` has 11 digits among its 12 letters and
// digits, over the half allowed, while `Ready q7` has only two parts, so both would have to be
// words.
test.each([
  '110e 02 000 dARES',
  'DOERGOORSO',
  'CO FIT#53',
  '20 (23 19%18/1 $J...',
  '8• 99298 M= 744:40',
  '110% 02.040 ÷ 4115 AR 6811I',
  'Inbox | Calendar | Design review',
  'Inbox x Design review x Board',
  '• order_detail |',
  'a',
  '— … —',
  'Ready q7',
])('%j is noise', (line) => {
  expect(isReadableScreenLine(line)).toBe(false)
})

test('cleaning keeps the heading of the file and the captures with readable lines', () => {
  const document = `# On screen

_Read from the meeting window._

[00:05] Zoom
DOERGOORSO
Main Delivery
Main Delivery

[00:35] Zoom
110e 02 000 dARES
[01:05] Zoom
Main Delivery
Ticket List

`
  // `Main Delivery` is gone at 01:05 because the last kept line is remembered across captures;
  // 00:35 loses its header along with its only line.
  expect(cleanScreenText(document)).toBe(`# On screen

_Read from the meeting window._

[00:05] Zoom
Main Delivery

[01:05] Zoom
Ticket List
`)
})

test('a line that is in more than a third of the captures is removed', () => {
  const captures = (count: number) =>
    Array.from({ length: count }, (_, at) => {
      const template = `${at % 2 ? '•' : '-'} Quarterly Template`
      const third = at < 3 ? '\nShown three times' : ''
      return `[0${at}:00] Zoom\n${template}\nPoint number ${at} of the talk${third}`
    }).join('\n\n')
  expect(dropFrequentLines(captures(5))).toBe(captures(5))
  // Ten captures put the limit at 3.33: a line in three of them stays, the template in all ten
  // goes whatever its bullet or case.
  const cleaned = dropFrequentLines(`# On screen\n\n${captures(9)}\n\n[09:30] Zoom\nquarterly template`)
  expect(cleaned).toMatch(/^# On screen\n\n\[00:00\] Zoom\nPoint number 0/)
  expect(cleaned).not.toMatch(/template|09:30/i)
  expect(cleaned.match(/Point number/g)).toHaveLength(9)
  expect(cleaned.match(/Shown three times/g)).toHaveLength(3)
})
