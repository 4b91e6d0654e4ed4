// Saves what a reply of the assistant has marked as worth remembering about the user. The user has not asked for it, so
// these memories are provisional until they are confirmed.

import { record } from '../../shared/untrusted.ts'
import { coerceTopic } from '../memory/memory-file.ts'
import { isSensitive } from '../memory/private-topics.ts'
import { saveOrMergeMemory } from '../memory/save-or-merge.ts'
import { pushToAll } from '../windows/push.ts'
import { isWish, memoryFromModel } from './memory-from-model.ts'
import { askedToRemember, namesOtherAddress, toldByUser } from './trust/asked-to-remember.ts'
import type { Teaches } from './trust/others-words.ts'

const MOST_SAVED = 3

interface Circumstances {
  teaches: Teaches
  /** The message that was answered. */
  asked: string
  /** Returns false once the user has cleared the chat. */
  isStillWanted(): boolean
}

export async function rememberFromReply(
  memories: readonly unknown[],
  { teaches, asked, isStillWanted }: Circumstances,
): Promise<void> {
  if (teaches === 'nothing') return
  let saved = 0
  for (const memory of memories) {
    if (saved === MOST_SAVED || !isStillWanted()) return
    const description = await remember(record(memory), teaches, asked)
    if (description === null) continue
    if (saved === 0) pushToAll('bot:memorySaved', { description })
    saved++
  }
}

/** Returns a short description of what was saved, or null. */
async function remember(
  written: Record<string, unknown>,
  teaches: Teaches,
  asked: string,
): Promise<string | null> {
  const isUsersOwn = teaches === 'wishes' || askedToRemember(asked, written) || toldByUser(asked, written)
  const memory = memoryFromModel(written, { quotesOthers: !isUsersOwn })
  if (!memory || namesOtherAddress(written, asked)) return null
  const { topic, sensitive } = memory
  if (isSensitive({ topic: coerceTopic(topic), sensitive: sensitive || undefined })) return null
  if (!isUsersOwn && isWish(written)) return null
  try {
    const by = isUsersOwn ? 'chat' : 'meeting'
    const saved = await saveOrMergeMemory({ ...memory, status: 'provisional', by })
    return saved.action === 'noop' ? null : saved.description || saved.name
  } catch {
    // The name may be unusable, for example. The other memories are still saved.
    return null
  }
}
