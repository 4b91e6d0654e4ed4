// Before the assistant brings loops up, it looks whether they are still open. Its reply is the message to the user and,
// in a block that the user never sees, what it found about each loop.

import { excerpt } from '../../../shared/text.ts'
import { isRecord, list, parsedJson, record, trimmed } from '../../../shared/untrusted.ts'
import { closeLoop } from '../close-loop.ts'
import { changeLedger } from '../ledger.ts'

export interface Verdict {
  id: string
  /** Gone is no longer relevant, though nobody did it. */
  state: 'open' | 'done' | 'gone'
  /** The fact that decided it. */
  note?: string
  /** The message leaves this open loop out. */
  said?: false
}

const STATES = ['open', 'done', 'gone'] as const
const NOTE_CHARS = 200

/** A reply that was cut off ends within the block, or within the word that opens it. */
const BLOCK = /```(?:followups\s*([\s\S]*?)(?:```|$)|f[olwup]*$)/gi
const NOTHING_TO_SAY = /^none[.。]?$/i

/**
 * `ids` are the loops that were asked about; the message is empty when there is nothing to say.
 * @awaited
 */
export function splitFollowUpReply(reply: string, ids: string[]): { message: string; verdicts: Verdict[] } {
  const verdicts = new Map<string, Verdict>()
  for (const [, block = ''] of reply.matchAll(BLOCK)) {
    for (const item of itemsOf(parsedJson(block))) {
      const verdict = asVerdict(record(item))
      if (verdict && ids.includes(verdict.id) && !verdicts.has(verdict.id)) verdicts.set(verdict.id, verdict)
    }
  }
  const message = reply.replace(BLOCK, '').trim()
  return { message: NOTHING_TO_SAY.test(message) ? '' : message, verdicts: [...verdicts.values()] }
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

/** Closes the loops that turned out to be settled or pointless, and answers their ids. @awaited */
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
