// Tells the model what its tools have done in the part of the chat that it sees. In the chat itself, an answer that only
// promised something looks like one that did it.

import type { BotMessage } from '../../../../shared/contract/bot-chat.ts'
import { stampOf } from '../../../../shared/dates/day-labels.ts'
import { clip } from '../../../../shared/text.ts'
import { type ActionLogEntry, readActions } from '../../recall/action-log.ts'

const SHOWN = 10
const WORDS_CHARS = 60

/** `rows` are those that the model sees. The text is empty if it hasn't answered in them. */
export function doneSoFar(rows: readonly BotMessage[]): string {
  if (!rows.some(({ role }) => role === 'assistant')) return ''
  const actions = readActions().filter(({ at }) => at >= rows[0]!.ts)
  const rest = actions.length > SHOWN ? ['- …'] : []
  return [
    'DONE BY YOUR TOOLS since the first message above (besides memories):',
    ...rest,
    ...(actions.length > 0 ? actions.slice(-SHOWN).map(lineOf) : ['nothing']),
    'What an answer above only promised was not done. A promise does nothing: call the tool.',
  ].join('\n')
}

/** The name of the tool is enough where the rest may come from a mail, which could mislead the model. */
function lineOf({ at, tool, what, result, quotesOthers, quotesMail }: ActionLogEntry): string {
  const done = `- ${stampOf(at)} ${tool}`
  if (quotesOthers || quotesMail) return done
  return `${done}${what && ` (${clip(what, WORDS_CHARS)})`} → ${result}`
}
