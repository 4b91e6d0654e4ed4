/*
 * Runs the functions that read transcripts, model replies and summaries through the shared
 * reading-time test.
 */
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { parseSummaryReply } from './model/reply.ts'
import { groupBlock } from './prompt/group-meeting.ts'
import { nameUser, speakersIn } from './prompt/model-transcript.ts'
import { missingSections, transcriptMinutes } from './summary-length.ts'
import { tooShortToSummarize } from './too-short.ts'

// Each entry hands one text to all its functions. The reply also holds it in nested lists and in
// the handoff, so the parsing of those fields is tried too.
testReadingTime({
  'a transcript': (text) => [tooShortToSummarize(text, ''), transcriptMinutes(text)],
  'who spoke': (text) => [speakersIn(text), nameUser(text, [], 'Ann'), groupBlock(text, [])],
  "a model's reply with a summary": (text) =>
    parseSummaryReply({
      without_guests: { times: [text], points: [text] },
      summary: text,
      action_items: [text],
      handoff: { next: text, decisions: [text] },
    }),
  'a summary': (text) => missingSections(text, text),
})
