import { testReadingTime } from '../../testing/hostile-texts.ts'
import { isAttendeeTile, isControlLabel } from './application-lines.ts'
import { noteSection, withNoteSectionReplaced } from './note-sections.ts'
import { cleanScreenText, dropFrequentLines } from './screen-text.ts'
import { findSummaryBlock } from './summary/summary-block.ts'
import { parseSummarySections, stripEmbeddedActionSections } from './summary/summary-sections.ts'
import { parseTranscript } from './transcript.ts'

testReadingTime({
  'a section of the notes': (text) => withNoteSectionReplaced(`## a\n${text}`, 'a', noteSection('a', text)),
  'a screen': (text) => dropFrequentLines(cleanScreenText(`\n[00:01] Zoom\n${text}`)),
  'a line of a screen': (text) => [isControlLabel(text), isAttendeeTile(text, ['Ann'])],
  'the sections of a summary': (text) => [
    parseSummarySections(`# ${text}\r.`),
    stripEmbeddedActionSections(text),
  ],
  'the page of a meeting': findSummaryBlock,
  'a transcript': parseTranscript,
})
