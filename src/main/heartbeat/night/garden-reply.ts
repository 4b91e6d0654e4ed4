// Reads what the curator, a model that looks through the memories at night, wishes to change.

import type { MemoryTopic } from '../../../shared/contract/bot-memory.ts'
import { list, onlyText, record, texts, trimmed } from '../../../shared/untrusted.ts'
import { cleanAliases, cleanPeople } from '../../memory/aliases-and-people.ts'
import { coerceTopic, isIsoDate, normalizeName } from '../../memory/memory-file.ts'
import { SOURCE_WORDS } from './other-sources.ts'

const ACTIONS = ['save', 'alias', 'delete'] as const

export interface Wish {
  action: (typeof ACTIONS)[number]
  name: string
  description: string
  body: string
  type?: string
  expires?: string
  source?: string
  /** The number of the message in the chat in which the user has said this. */
  message?: number
  topic?: MemoryTopic
  aliases: string[]
  people: string[]
  /** The memories that a save joins into one. */
  from: string[]
}

/** Returns null when the reply isn't a list of wishes. An empty list means that nothing has to change. */
export function parseWishes(reply: Record<string, unknown>): Wish[] | null {
  return Array.isArray(reply.ops) ? list(reply.ops).map(record).flatMap(wishFrom) : null
}

function wishFrom(op: Record<string, unknown>): Wish[] {
  const action = ACTIONS.find((one) => one === op.action)
  const [name] = namesIn([op.name])
  if (!action || !name) return []
  const source = trimmed(op.source).toLowerCase()
  return [
    {
      ...{ action, name, description: trimmed(op.description), body: trimmed(op.body) },
      type: onlyText(op.type),
      expires: isIsoDate(op.expires) ? op.expires : undefined,
      source: SOURCE_WORDS.find((word) => word === source),
      message: Number(/^chat (\d+)$/.exec(source)?.[1]) || undefined,
      topic: coerceTopic(op.topic),
      aliases: cleanAliases(op.aliases),
      people: cleanPeople(op.people),
      from: [...new Set(namesIn(list(op.from)))],
    },
  ]
}

/** Writes names as memories have them. Otherwise "Ann Lee" would look like a new memory beside "ann-lee". */
function namesIn(names: unknown[]): string[] {
  return texts(names).flatMap((name) => (/[\p{L}\p{N}]/u.test(name) ? normalizeName(name) : []))
}
