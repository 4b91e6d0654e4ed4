/*
 * Checks how a reply is split into answer and sources, how moments are titled, and how long
 * questions are shortened.
 */
import { expect, test } from 'vitest'
import { tailOfQuestion, withRefs } from './answer-refs.ts'

/**
 * The only segment starts at 00:05, so 00:06 is found, while 00:01 lies before it and is dropped.
 */
const segments = [{ channel: 'mic', time: '00:05 – 00:09', text: 'Hello' }]

test.each([
  ['Yes.', 'Yes.', []],
  ['Yes.\nSOURCES: none', 'Yes.', []],
  ['Yes.\n\nSources： M1；00:06, (m1) @00:06\n', 'Yes.', ['M1', '00:06']],
  ['SOURCES: M1 is what I read.\nYes.', 'SOURCES: M1 is what I read.\nYes.', []],
  ['Yes.\nSOURCES: 00:01', 'Yes.', []],
])('a last line with sources is cut off, and the known ones are found: %j', (reply, answer, ids) => {
  // The replies also write this id as "m1": case doesn't matter, and a repeated source counts
  // once.
  const offered = [{ kind: 'meeting' as const, id: 'M1', title: 'Standup', meetingId: 'a' }]
  const found = withRefs(reply, offered, segments)
  expect([found.answer, found.refs.map(({ id }) => id)]).toEqual([answer, ids])
})

test('a moment of the transcript is named by the time of day', () => {
  const titles = (startedAt?: string) =>
    withRefs('Yes.\nSOURCES: 00:06', [], segments, startedAt).refs.map(({ title }) => title)
  // Six seconds after 9:59:58 is 10:00:04. The start is built from local time, so the result holds
  // in each time zone.
  expect(titles(new Date(2026, 9, 5, 9, 59, 58).toISOString())).toEqual(['10:00:04'])
  expect(titles()).toEqual(['00:06'])
})

test('of a long question only the end is shown, beginning with a whole word', () => {
  const words = 'What does the harbour want '.repeat(8)
  const tail = tailOfQuestion(words)
  expect(tail).toMatch(/^… \w+ /)
  expect(words.endsWith(`${tail.slice(2)} `)).toBe(true)
  // 130 characters at most, plus the ellipsis and its blank.
  expect(tail.length).toBeLessThanOrEqual(132)
  expect(tailOfQuestion('问'.repeat(65))).toBe('问'.repeat(65))
  // Wide characters count twice: 65 fill the budget of 130 exactly, and the 66th is cut off.
  expect(tailOfQuestion('问'.repeat(66))).toBe(`… ${'问'.repeat(65)}`)
})
