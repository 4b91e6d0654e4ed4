// What a reply says is worth remembering of the user. Nobody has asked for it, so it stays unconfirmed.

import { flag, onlyText, record, trimmed } from '../../shared/untrusted.ts'
import { coerceTopic } from '../memory/memory-file.ts'
import { isSensitive } from '../memory/private-topics.ts'
import { saveMemorySmart } from '../memory/smart-save.ts'
import { pushToAll } from '../windows/push.ts'

const MOST_SAVED = 3

/** `isStillWanted` is false once the user has cleared the chat that the reply stood in. */
export async function rememberFromReply(
  memories: readonly unknown[],
  isStillWanted: () => boolean,
): Promise<void> {
  let saved = 0
  for (const memory of memories) {
    if (saved === MOST_SAVED || !isStillWanted()) return
    const description = await remember(record(memory))
    if (description === null) continue
    if (saved === 0) pushToAll('bot:memorySaved', { description })
    saved++
  }
}

/** Answers what is remembered, in short; null when nothing is. */
async function remember(memory: Record<string, unknown>): Promise<string | null> {
  const [name, body] = [trimmed(memory.name), trimmed(memory.body)]
  const topic = coerceTopic(memory.topic)
  const isPrivate = isSensitive({ topic, sensitive: flag(memory.sensitive) || undefined })
  if (!name || !body || isPrivate) return null
  try {
    const saved = await saveMemorySmart({
      name,
      body,
      topic,
      description: trimmed(memory.description),
      type: onlyText(memory.type),
      state: onlyText(memory.state),
      people: memory.people,
      aliases: memory.aliases,
      expires: onlyText(memory.expires),
      source: 'chat',
      status: 'provisional',
      by: 'chat',
    })
    return saved.action === 'noop' ? null : saved.description || saved.name
  } catch {
    // Its name may be unusable. Nobody waits for it, and the next one may be fine.
    return null
  }
}
