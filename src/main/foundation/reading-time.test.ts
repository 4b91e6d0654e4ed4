/*
 * Hands `scrubLine` and `logTail` to `testReadingTime`; the log begins at `NOW`, so it counts as
 * recent.
 */
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { logTail, scrubLine } from '../gateway/log-scrubbing.ts'

const NOW = Date.parse('2026-10-09T12:00:00Z')

testReadingTime({
  'a line of the log': scrubLine,
  'a log': (text) => logTail(`2026-10-09T12:00:00Z ${text}`, NOW, 60_000, 200),
})
