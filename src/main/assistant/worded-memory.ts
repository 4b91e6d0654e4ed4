import { READ_IN_CHAT } from '../../shared/memory-source.ts'
import { onlyText, text, trimmed } from '../../shared/untrusted.ts'
import type { MemorySaveInput } from '../memory/change-memories.ts'
import { coerceType } from '../memory/memory-file.ts'
import { sensitiveQuery } from '../memory/private-topics.ts'

/** They steer all that the assistant does from then on. */
const WISHES = ['instruction', 'preference']

export function isWish({ type }: Record<string, unknown>): boolean {
  return WISHES.includes(coerceType(type))
}

interface Provenance {
  /** Whether others may have had a word in it. */
  quotesOthers: boolean
}

/** What to save of a memory as the model words it, in a call or under a reply; null when it has no name or says nothing. */
export function wordedMemory(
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
    // A topic that is none of ours, such as "健康", may still say that it is private.
    sensitive: text(written.sensitive) === 'true' || sensitiveQuery(text(written.topic)) || undefined,
    state: onlyText(written.state),
    expires: onlyText(written.expires),
    aliases: written.aliases,
    source: quotesOthers ? READ_IN_CHAT : 'chat',
  }
}
