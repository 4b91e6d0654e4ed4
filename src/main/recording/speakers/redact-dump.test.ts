/*
 * Feeds single lines of a window dump to redactDumpLine and compares the result exactly. In the
 * table, true means that the line must come back unchanged, and a string is the full replacement
 * with the length of the removed text. The last test covers dumps without any speaker mark, where
 * longer labels may stay.
 */
import { expect, test } from 'vitest'
import { redactDumpLine } from './redact-dump.ts'

/**
 * The length counts the given text too, so it is the number that the placeholder must show.
 */
const long = (text: string, length: number) => text.padEnd(length, 'x')

/**
 * The full name stands before the shorter one, as writeSpeakerDump sorts them. With "Tomas"
 * replaced first, "Berg" would be left over and "Talking: Tomas Berg" would be redacted.
 */
const PEOPLE = ['Tomas Berg', 'Tomas', '周岚']

test.each([
  ['=== us.zoom.xos: Zoom Meeting, with a title of more than forty letters', true],
  ['(the window shows nothing of its content, it was asked to open up)', true],
  ['[AXButton] Tomas Berg, computer audio unmuted, active speaker', true],
  ['[AXImage] Priya Nair', true],
  ['[AXTextArea] hi', '[AXTextArea] <redacted 2 chars>'],
  ['[AXSecureTextField] hunter2', '[AXSecureTextField] <redacted 7 chars>'],
  // Plain text may come from a chat or from captions, however short it is.
  ['[AXStaticText] Tomas Berg', true],
  ['[AXStaticText] Talking: Tomas Berg', true],
  ['[AXStaticText] 周岚 正在发言', true],
  ['[AXStaticText] Tomas is an idiot', '[AXStaticText] <redacted 17 chars>'],
  ['[AXStaticText] Xk9#pq2L', '[AXStaticText] <redacted 8 chars>'],
  ['[AXStaticText] 我讨厌周岚', '[AXStaticText] <redacted 5 chars>'],
  ['[AXLink] docs.example.com/salaries', '[AXLink] <redacted 25 chars>'],
  ['[AXStaticText] Password: hunter2', '[AXStaticText] <redacted 17 chars>'],
  ['[AXStaticText] 会议密码 482913', '[AXStaticText] <redacted 11 chars>'],
  ['[AXLink] https://zoom.us/j/1?pwd=aB3', '[AXLink] <redacted 27 chars>'],
  ['Meeting passcode 482913', '<redacted 23 chars>'],
  ['[AXStaticText] Ana 10:32 AM see you later', '[AXStaticText] <redacted 26 chars>'],
  ['[AXStaticText] No! We never agreed to that.', '[AXStaticText] <redacted 28 chars>'],
  ['[AXStaticText] 这个价格我们不能接受。你们再想想看吧，明天再说', '[AXStaticText] <redacted 23 chars>'],
  // Captions may contain any word, even "speak".
  ['[AXStaticText] I will speak to them. They owe us money', '[AXStaticText] <redacted 39 chars>'],
  [`[AXButton] ${long('Mute', 130)}`, `[AXButton] ${long('Mute', 120)}… <130 chars>`],
  [`[AXGroup] ${long('label', 41)}`, '[AXGroup] <redacted 41 chars>'],
  [long('no element', 41), '<redacted 41 chars>'],
])('what is kept of the line "%s"', (line, expected) =>
  expect(redactDumpLine(line, PEOPLE)).toBe(expected === true ? line : expected),
)

test('longer labels stay when no mark was found, since one of them may be the mark', () => {
  // 120 characters is the last length that stays, 121 the first that goes. Typed and plain text
  // are hidden by their role before any length is compared, so keepLabels doesn't spare them.
  const lines = [
    `[AXGroup] ${long('label', 120)}`,
    `[AXGroup] ${long('label', 121)}`,
    '[AXTextField] typed',
    '[AXStaticText] we should let him go before the end of the quarter',
  ]
  expect(lines.map((line) => redactDumpLine(line, [], true))).toEqual([
    lines[0],
    '[AXGroup] <redacted 121 chars>',
    '[AXTextField] <redacted 5 chars>',
    '[AXStaticText] <redacted 50 chars>',
  ])
})
