// Finds out whether a call tells other people what only the user's own notes say. The model may have left out the marks.

import { tellsOwnNotes } from '../../../shared/meetings/lost-marks.ts'
import { pointsOf, privateMark } from '../../../shared/meetings/summary-anchors.ts'
import { meetingOfSource } from '../../../shared/memory-source.ts'
import { particularsLeftOut, withoutDates } from '../../../shared/words/particulars.ts'
import { shareTerms, terms } from '../../../shared/words/terms.ts'
import { meetingOfPage } from '../../meetings/meeting-page.ts'
import { newestIds } from '../../meetings/meeting-store.ts'
import { resolveSummary } from '../../meetings/summary/summary-source.ts'
import { loadMemories } from '../../memory/memories.ts'
import { isMoment } from '../skills/field-values.ts'
import type { ToolCall, Turn } from '../turn.ts'
import { mayBeMisled } from './others-words.ts'
import { isMentioned, sentencesIn } from './own-words.ts'
import { contentOf } from './recipients.ts'

export async function tellsNotes(call: ToolCall, turn: Turn): Promise<boolean> {
  const asked = new Set(terms(turn.said.join('\n')))
  const told = contentOf(call)
    .flatMap(sentencesIn)
    // What the user has asked for in these words may be told.
    .filter((sentence) => terms(sentence).some((term) => !asked.has(term)))
    .join('\n')
  if (!told) return false
  const read = [...turn.inView, ...turn.pages.map(({ words }) => words), ...turn.marked].join('\n')
  // A translation has hardly a word of what it tells.
  if (privateMark(read) && !shareTerms(new Set(terms(told)), new Set(terms(read)), 0.3)) return true
  return tellsOwnNotes(read, told) || tellsOwnNotes(await notedElsewhere(), told)
}

/**
 * Whether a call tells others names or numbers that the model has read, and the user has neither typed nor read in the chat. Only what
 * the user has asked for may be told like that: minutes may have said to add what was said in another meeting, or what else the user has to
 * do.
 */
export function tellsUnseen(call: ToolCall, turn: Turn): boolean {
  if (!mayBeMisled(turn)) return false
  const texts = contentOf(call).filter((text) => !isMoment(text))
  const told = withoutDates(texts.join('\n'))
  const seen = [...turn.said, ...turn.inView, ...askedFor(turn)]
  const newIn = (known: string[]) => particularsLeftOut(told, known.join('\n')).length
  return newIn(seen) > newIn([...seen, ...turn.shown, ...turn.read])
}

/** What the user has asked for: the meetings of which the chat tells, or that they name now, and else only what was read first. */
function askedFor(turn: Turn): string[] {
  const told = turn.recalled.flatMap((row) => [row.meetingId, ...(row.sources ?? []).map(meetingOfPage)])
  const shown = turn.shown.join('\n')
  return turn.marked.filter(Boolean).filter((text, at) => {
    const [id = '', title = ''] = text.split('\n')
    const isNamed = (at === 0 || /^\d{4}-/.test(id)) && isMentioned(title, turn)
    return isNamed || (at === 0 && !told.some(Boolean)) || told.includes(id) || shown.includes(`id ${id})`)
  })
}

const MEETINGS = 40

/**
 * Returns what minutes have only for the user and what also stands elsewhere, each with its mark: promises, which each request lists, and
 * facts that are remembered. The model may have said them without their mark in an earlier answer.
 */
async function notedElsewhere(): Promise<string> {
  const sources = (await loadMemories()).flatMap(({ source }) => meetingOfSource(source ?? '')?.id ?? [])
  const lines = [...new Set([...[...newestIds()].slice(0, MEETINGS), ...sources])].flatMap((id) => {
    const { summary = '', actionItems, waitingOn, followUps, remember } = resolveSummary(id)
    return [...pointsOf(summary), ...actionItems, ...waitingOn, ...followUps, ...remember].filter(privateMark)
  })
  return lines.map((line) => `- ${line}`).join('\n')
}
