// Finds out whether a call tells other people what only the user's own notes say. The model may have left out the marks.

import { tellsOwnNotes } from '../../../shared/meetings/lost-marks.ts'
import { privateMark } from '../../../shared/meetings/summary-anchors.ts'
import { meetingOfSource } from '../../../shared/memory-source.ts'
import { terms } from '../../../shared/words/terms.ts'
import { resolveSummary } from '../../meetings/summary/summary-source.ts'
import { loadMemories } from '../../memory/memories.ts'
import type { ToolCall, Turn } from '../turn.ts'
import { sentencesIn } from './own-words.ts'
import { contentOf } from './recipients.ts'

export async function tellsNotes(call: ToolCall, turn: Turn): Promise<boolean> {
  const asked = new Set(terms(turn.said.join('\n')))
  const told = contentOf(call)
    .flatMap(sentencesIn)
    // What the user has asked for in these words may be told.
    .filter((sentence) => terms(sentence).some((term) => !asked.has(term)))
    .join('\n')
  if (!told) return false
  const read = [...turn.inView, ...turn.pages.map(({ text }) => text), ...turn.marked].join('\n')
  return tellsOwnNotes(read, told) || tellsOwnNotes(await notedFacts(), told)
}

/** Returns those facts that are remembered from meetings although only the user's notes say them, each with its mark. */
async function notedFacts(): Promise<string> {
  const sources = (await loadMemories()).flatMap(({ source }) => meetingOfSource(source ?? '')?.id ?? [])
  const facts = [...new Set(sources)].flatMap((id) => resolveSummary(id).remember)
  return facts
    .filter((fact) => privateMark(fact))
    .map((fact) => `- ${fact}`)
    .join('\n')
}
