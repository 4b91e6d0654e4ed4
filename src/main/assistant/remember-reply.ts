// What a reply says is worth remembering of the user. Nobody has asked for it, so it stays unconfirmed.

import { record } from '../../shared/untrusted.ts'
import { coerceTopic } from '../memory/memory-file.ts'
import { isSensitive } from '../memory/private-topics.ts'
import { saveOrMergeMemory } from '../memory/save-or-merge.ts'
import { pushToAll } from '../windows/push.ts'
import { askedToRemember, namesOtherAddress, toldByUser } from './trust/asked-to-remember.ts'
import type { Teaches } from './trust/others-words.ts'
import { isWish, wordedMemory } from './worded-memory.ts'

const MOST_SAVED = 3

interface Circumstances {
  teaches: Teaches
  /** The message that was answered. */
  asked: string
  /** False once the user has cleared the chat that the reply stood in. */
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

/** Answers what is remembered, in short; null when nothing is. */
async function remember(
  written: Record<string, unknown>,
  teaches: Teaches,
  asked: string,
): Promise<string | null> {
  const isUsersOwn = teaches === 'wishes' || askedToRemember(asked, written) || toldByUser(asked, written)
  const memory = wordedMemory(written, { quotesOthers: !isUsersOwn })
  if (!memory || namesOtherAddress(written, asked)) return null
  const { topic, sensitive } = memory
  if (isSensitive({ topic: coerceTopic(topic), sensitive: sensitive || undefined })) return null
  if (!isUsersOwn && isWish(written)) return null
  try {
    const by = isUsersOwn ? 'chat' : 'meeting'
    const saved = await saveOrMergeMemory({ ...memory, status: 'provisional', by })
    return saved.action === 'noop' ? null : saved.description || saved.name
  } catch {
    // Its name may be unusable. Nobody waits for it, and the next one may be fine.
    return null
  }
}
