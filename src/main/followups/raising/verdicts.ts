// Before the assistant reminds the user of loops, it checks whether they are still open. Its reply has the message for
// the user and, in a block that the user never sees, a verdict on each loop. This module takes the reply apart and
// applies the verdicts.

import { excerpt } from '../../../shared/text.ts'
import { isRecord, list, parsedJson, record, trimmed } from '../../../shared/untrusted.ts'
import { takeChips } from '../../chat/chips.ts'
import { hasNothingToSay } from '../../chat/quiet-words.ts'
import { withLabel } from '../../gateway/reply-json.ts'
import { closeLoop } from '../close-loop.ts'
import { changeLedger } from '../ledger.ts'

export interface Verdict {
  id: string
  /** "gone" means that the loop is no longer relevant, although nobody did it. */
  state: 'open' | 'done' | 'gone'
  /** The reason for the verdict. */
  note?: string
  /** False when the message doesn't mention this open loop. */
  said?: false
}

const STATES = ['open', 'done', 'gone'] as const
const NOTE_CHARS = 200

/** Finds the block with the verdicts, even when the reply was cut off in the block or in the word that opens it. */
const BLOCK = /```(?:followups\s*([\s\S]*?)(?:```|$)|f[olwup]*$)/gi
/** A line with this word alone, which some models decorate. */
const NOTHING_TO_SAY = /^[^\p{L}\p{N}\r\n\u2028\u2029]*none[^\p{L}\p{N}\r\n\u2028\u2029]*$/imu

/**
 * Takes a reply apart. `ids` are the loops that the assistant was asked about. The message has no chips, and is empty when
 * there is nothing to say.
 */
export function splitFollowUpReply(written: string, ids: string[]): { message: string; verdicts: Verdict[] } {
  const reply = withLabel(written, 'followups', (item) => asVerdict(item) !== null)
  const verdicts = new Map<string, Verdict>()
  for (const [, block = ''] of reply.matchAll(BLOCK)) {
    for (const item of itemsOf(parsedJson(block))) {
      const verdict = asVerdict(record(item))
      if (verdict && ids.includes(verdict.id) && !verdicts.has(verdict.id)) verdicts.set(verdict.id, verdict)
    }
  }
  const { text } = takeChips(reply.replace(BLOCK, '').trim())
  const given = [...verdicts.values()]
  return { message: messageIn(text, given), verdicts: given }
}

/**
 * Some models add why there is nothing to say, usually below the word. But the word can also stand below reminders, as
 * in "Open questions: none", and these must not be lost.
 */
function messageIn(text: string, verdicts: Verdict[]): string {
  if (hasNothingToSay(text)) return ''
  const line = NOTHING_TO_SAY.exec(text)
  if (!line) return text
  const isAllSettled =
    verdicts.length > 0 && verdicts.every(({ state, said }) => state !== 'open' || said === false)
  return line.index === 0 || isAllSettled ? '' : text
}

function itemsOf(parsed: unknown): unknown[] {
  return list(isRecord(parsed) ? parsed.items : parsed)
}

function asVerdict(item: Record<string, unknown>): Verdict | null {
  const said = trimmed(item.state).toLowerCase()
  const state = STATES.find((state) => state === said)
  if (!state) return null
  const note = excerpt(trimmed(item.note), 0, NOTE_CHARS)
  const isUnsaid = item.said === false || trimmed(item.said).toLowerCase() === 'false'
  return {
    id: trimmed(item.id),
    state,
    ...(note && { note }),
    ...(state === 'open' && isUnsaid && { said: false }),
  }
}

/**
 * Closes the loops that are done or no longer relevant, and returns their ids.
 */
export function applyVerdicts(verdicts: Verdict[]): string[] {
  return changeLedger(({ loops }) =>
    verdicts.flatMap(({ id, state, note }) => {
      const loop = loops.find((other) => other.id === id && other.status === 'open')
      if (!loop || state === 'open') return []
      if (state === 'done') closeLoop(loop, 'done', note ?? 'found already handled')
      else closeLoop(loop, 'dropped', note ?? 'found no longer relevant')
      return id
    }),
  )
}
