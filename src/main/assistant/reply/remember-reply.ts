// Saves what a reply of the assistant has marked as worth remembering about the user. The user has not asked for it, so
// these memories are provisional until they are confirmed.

import { record, text } from '../../../shared/untrusted.ts'
import type { MemorySaveInput } from '../../memory/change-memories.ts'
import { textOf } from '../../memory/kept-words.ts'
import { readMemory } from '../../memory/memories.ts'
import { coerceTopic } from '../../memory/memory-file.ts'
import { isSensitive, sensitiveQuery } from '../../memory/private-topics.ts'
import { saveOrMergeMemory } from '../../memory/save-or-merge.ts'
import { pushToAll } from '../../windows/push.ts'
import { goesFurther } from '../approvals/read-card.ts'
import { isWish, memoryFromModel } from '../tools/memory-from-model.ts'
import type { MarksOfMemory } from '../trust/others-words.ts'
import { asksFor } from '../trust/users-wish.ts'

const MOST_SAVED = 3

interface Circumstances extends MarksOfMemory {
  /** What the user has typed themselves in the message that was answered. */
  typed: string
  /** If that is nothing, since they have tapped a chip: what it says. */
  tapped?: string
  /** When they have typed it, if not just now. */
  at?: number
  /** Returns false once the user has cleared the chat. */
  isStillWanted(): boolean
}

export async function rememberFromReply(
  memories: readonly unknown[],
  { isStillWanted, ...reply }: Circumstances,
): Promise<void> {
  let saved = 0
  for (const memory of memories) {
    if (saved === MOST_SAVED || !isStillWanted()) return
    const description = await remember(record(memory), reply)
    if (description === null) continue
    if (saved === 0) pushToAll('bot:memorySaved', { description })
    saved++
  }
}

const isMarkedPrivate = ({ topic, sensitive }: MemorySaveInput) =>
  isSensitive({ topic: coerceTopic(topic), sensitive: sensitive || undefined })

/** Whether a memory may be kept that the user hasn't asked for. `wanted` is what the model wanted to keep. */
function mayKeep(memory: MemorySaveInput, wanted: string): boolean {
  // The user's sentence may hold more than that.
  const holdsMore = sensitiveQuery(memory.body ?? '') && !sensitiveQuery(wanted)
  if (!holdsMore && !isMarkedPrivate(memory)) return true
  // What is stored already may be corrected.
  const known = readMemory(memory.name)
  return known !== null && (isMarkedPrivate(known) || sensitiveQuery(textOf(known)))
}

/** Returns a short description of what was saved, or null. */
async function remember(
  written: Record<string, unknown>,
  { typed, tapped = '', at, ...marks }: Omit<Circumstances, 'isStillWanted'>,
): Promise<string | null> {
  const memory = await memoryFromModel(written, marks, [typed])
  if (!memory) return null
  try {
    if (!mayKeep(memory, text(written.body))) return null
    // "Send Ben the offer" is a wish for now. As an instruction, it would be carried out again and again.
    const turn = { said: [typed], userText: tapped, occasion: 'message' } as const
    if (isWish(written)) {
      if (!(await asksFor('Remember this for all later answers', memory, turn))) return null
      // An open item of a meeting may have added another order.
      if (await goesFurther({ name: 'save_memory', args: { ...memory } }, turn)) return null
    }
    const saved = await saveOrMergeMemory({
      ...memory,
      // The stored memory keeps its own marks.
      ...(isMarkedPrivate(memory) && { topic: undefined, sensitive: undefined }),
      status: 'provisional',
      by: 'chat',
      date: at,
      said: typed,
    })
    return saved.action === 'noop' ? null : saved.description || saved.name
  } catch {
    // The name may be unusable, for example. The other memories are still saved.
    return null
  }
}
