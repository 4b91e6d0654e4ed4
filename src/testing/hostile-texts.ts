// Anybody can send an invitation or a page with fifty thousand brackets. A regular expression that starts again at each of
// them, or a loop that goes through the whole text for each, would need seconds or minutes.

import { expect, test } from 'vitest'
import { processorTime } from './processor-time.ts'

const LENGTH = 50_000
/** A good function needs some milliseconds for a text. One that needs this long has a fault. */
const PATIENCE_MS = 1000
/** The time limit for all texts together, on a busy machine. */
const TIMEOUT_MS = 300_000

const MARKS =
  'a 0 - 中 É " \' ` “ 「 ( ) [ ] [[ ]( ![ ![]( [x]( { } < <!-- & # * **a *a_ _ ~ | \\ . , : ; @ a@ a. a: / % [@12:03 3月 ' +
  'http:// www. https://a.b/ /Users/ eyJaaaaa'
const PARTS = [
  // This is half an emoji.
  '\ud83d',
  ...MARKS.split(' '),
  ...[' ', '\t', '\r', '\n', ' \n', 'a ', 'a\n', 'a\n\n', '0 ', '中 ', '12:03 ', '5 号', '第 ', 'week '],
  ...['# ', '- ', '-\n', '> ', '>\n', '1. ', '|\n', '=\n', '---\n', '## a\n', '[00:01]\n', '_(0:01 – '],
]

const hostile = PARTS.flatMap((part) => {
  const row = part.repeat(LENGTH / part.length)
  // The third text contains Chinese, because otherwise patterns for Chinese characters aren't tried at all.
  return [row, `x${row}x`, `中 ${row} 中`].map((text) => ({ name: `${JSON.stringify(part)}…`, text }))
})

/** Tests that none of these functions needs long for any of the texts. Each key says what its function takes them for. */
export function testReadingTime(readers: Record<string, (text: string) => unknown>): void {
  test.each(Object.entries(readers))(
    'no text takes long to read as %s',
    { timeout: TIMEOUT_MS },
    async (_, read) => {
      const isSlow = async (text: string) => {
        const workedMs = processorTime()
        await read(text)
        return workedMs() > PATIENCE_MS
      }
      const slow: string[] = []
      for (const { name, text } of hostile) {
        // Tidying up the memory, or a busy neighbour on the same processor core, can slow down one reading, but not both.
        if ((await isSlow(text)) && (await isSlow(text))) slow.push(name)
      }
      expect(slow).toEqual([])
    },
  )
}
