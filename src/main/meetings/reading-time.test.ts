/*
 * Registers the functions that read a meeting's texts, from the screen to the transcript, with a
 * shared check of their reading time.
 */
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { cleanScreenText, dropFrequentLines } from './screen-text-file.ts'
import { findSummaryBlock } from './summary/summary-block.ts'
import { parseSummarySections, stripEmbeddedActionSections } from './summary/summary-sections.ts'
import { parseTranscript } from './transcript.ts'

// The time line and the `# ` before the text make it count as screen text and as a heading.
testReadingTime({
  'a screen': (text) => dropFrequentLines(cleanScreenText(`\n[00:01] Zoom\n${text}`)),
  'the sections of a summary': (text) => [
    parseSummarySections(`# ${text}\r.`),
    stripEmbeddedActionSections(text),
  ],
  'the page of a meeting': findSummaryBlock,
  'a transcript': parseTranscript,
})
