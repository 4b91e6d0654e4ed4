// Reads a memory that a model wants to save, either by calling a tool or in a block of its reply.

import { dayOf } from '../../shared/dates/days.ts'
import { READ_IN_CHAT } from '../../shared/memory-source.ts'
import { onlyText, text, trimmed } from '../../shared/untrusted.ts'
import type { MemorySaveInput } from '../memory/change-memories.ts'
import { coerceType, isIsoDate } from '../memory/memory-file.ts'
import { sensitiveQuery } from '../memory/private-topics.ts'

/** Memories of these types influence everything that the assistant does later. */
const WISHES = ['instruction', 'preference']

export function isWish({ type }: Record<string, unknown>): boolean {
  return WISHES.includes(coerceType(type))
}

interface Provenance {
  /** Whether the memory may contain other people's words. */
  quotesOthers: boolean
}

/** Returns null for a memory without a name or a text. */
export function memoryFromModel(
  written: Record<string, unknown>,
  { quotesOthers }: Provenance,
): MemorySaveInput | null {
  const [name, body] = [trimmed(written.name), trimmed(written.body)]
  if (!name || !body) return null
  return {
    name,
    body,
    description: trimmed(written.description),
    type: onlyText(written.type),
    topic: onlyText(written.topic),
    people: written.people,
    // The model may use a topic that Ombrel doesn't know, such as "健康" (health), which still shows that it is private.
    sensitive: text(written.sensitive) === 'true' || sensitiveQuery(text(written.topic)) || undefined,
    state: onlyText(written.state),
    expires: endOf(written),
    aliases: written.aliases,
    source: quotesOthers ? READ_IN_CHAT : 'chat',
  }
}

/** A day that has passed is when something happened. As an end, it would have the memory archived at once. */
function endOf({ expires }: Record<string, unknown>): string | undefined {
  return isIsoDate(expires) && expires >= dayOf(Date.now()) ? expires : undefined
}
