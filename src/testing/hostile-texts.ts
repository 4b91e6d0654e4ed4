// Nobody writes fifty thousand brackets, but anybody can send them: in an invitation, a transcript, a page. A pattern
// that tries each place anew, or a loop that looks back at all before it, takes seconds for them.

import { expect, test } from 'vitest'

const LENGTH = 50_000
/** A reader that works this long does too much; one that doesn't needs some milliseconds. */
const PATIENCE_MS = 1000
/** For all texts together, on a machine with other work. */
const TIMEOUT_MS = 300_000

const MARKS =
  'a 0 中 É " \' ` “ 「 ( ) [ ] [[ ]( ![ ![]( [x]( { } < <!-- & # * **a *a_ _ ~ | \\ . , : ; @ a@ a. a: / % [@12:03 3月 ' +
  'http:// www. https://a.b/ /Users/ eyJaaaaa'
const PARTS = [
  // Half of an emoji.
  '\ud83d',
  ...MARKS.split(' '),
  ...[' ', '\t', '\r', '\n', ' \n', 'a ', 'a\n', 'a\n\n', '0 ', '中 ', '12:03 ', '5 号', '第 ', 'week '],
  ...['# ', '- ', '-\n', '> ', '>\n', '1. ', '|\n', '=\n', '---\n', '## a\n', '[00:01]\n', '_(0:01 – '],
]

const hostile = PARTS.flatMap((part) => {
  const row = part.repeat(LENGTH / part.length)
  // A pattern for Chinese is not even tried on a text without any character beyond "ÿ".
  return [row, `x${row}x`, `中 ${row} 中`].map((text) => ({ name: `${JSON.stringify(part)}…`, text }))
})

/** Checks that none of the readers takes long over any text. */
export function testReadingTime(readers: Record<string, (text: string) => unknown>): void {
  test.each(Object.entries(readers))('%s', { timeout: TIMEOUT_MS }, async (_, read) => {
    const slow: string[] = []
    for (const { name, text } of hostile) {
      // What it works, not how long it waits for a processor that others use.
      const before = process.threadCpuUsage()
      await read(text)
      const { user, system } = process.threadCpuUsage(before)
      if ((user + system) / 1000 > PATIENCE_MS) slow.push(name)
    }
    expect(slow).toEqual([])
  })
}
