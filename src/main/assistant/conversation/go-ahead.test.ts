/*
 * Checks that a text approves only if all its words do, with or without spaces between them.
 */
import { expect, test } from 'vitest'
import { isGoAhead } from './go-ahead.ts'

test.each([
  ...['yes', 'Yes.', 'yes, go ahead', 'Go ahead!', 'OK', '  yes  ', 'yes please', 'go for it', 'yes, do it.'],
  ...[
    '>>> Yes, go ahead',
    '好的！',
    '好的，发吧',
    '>>> 好的，做吧',
    '好的，改吧',
    '是的，继续',
    '可以，发送',
  ],
  ...['はい、送って', 'はい、お願いします', '네, 보내'],
])('"%s" approves', (text) => expect(isGoAhead(text)).toBe(true))

// An emoji is split away as a symbol, which leaves no words. Nine times "yes" exceeds
// `MOST_WORDS`. "不用确认" stays whole, as no approving word starts it.
test.each([
  ...['', '  ', '>>>', '👍', 'go ahead and summarize instead', 'can you confirm the time?', '帮我确认一下'],
  ...['yes but change the subject line first', 'ok what did we decide?', 'proceed with caution'],
  ...["don't send it", 'do not do it', 'no, wait', 'never', '好的，先别发', '不要发', '不用了', '不用确认'],
  ...['好的，发吧，但是先改标题', 'yes yes yes yes yes yes yes yes yes', 'constructor'],
])('"%s" approves nothing', (text) => expect(isGoAhead(text)).toBe(false))
