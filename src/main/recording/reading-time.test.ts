/*
 * Gives `testReadingTime` one function for each kind of text. Some checks also put the text behind
 * a fixed beginning, such as `a (you ` or `[AXStaticText] `, so that the part after it is read
 * too.
 */
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { isAttendeeTile, isControlLabel } from './screen/application-lines.ts'
import { redactDumpLine } from './speakers/redact-dump.ts'
import { spanOf } from './speakers/speaker-timeline.ts'
import { selfTileName } from './speakers/tile-labels.ts'
import { startFailure } from './start-failure.ts'

testReadingTime({
  'a tile of a meeting': (text) => [
    selfTileName(text),
    selfTileName(`a (you ${text}`),
    redactDumpLine(text),
    redactDumpLine(`[a] ${text}`),
    redactDumpLine(`[AXStaticText] ${text}`, ['a']),
  ],
  'a line of a screen': (text) => [isControlLabel(text), isAttendeeTile(text, ['Ann'])],
  'a failure': startFailure,
  'who spoke': (text) => spanOf(text, 0),
})
