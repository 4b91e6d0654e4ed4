// Forgets what Ombrel has learnt by itself from something that the user has deleted since.

import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import type { DictationHistoryEntry } from '../../../shared/contract/history.ts'
import { meetingOfSource } from '../../../shared/memory-source.ts'
import { deleteMemory, separateMemories } from '../change-memories.ts'
import { loadEvidence } from '../evidence.ts'
import { outdateTextsAboutUser } from '../forgotten.ts'
import { lastWriter, logChange } from '../history.ts'
import { saysAllOf } from '../kept-words.ts'
import { isEditedByHand, loadMemories } from '../memories.ts'
import { restWithout, tidiedMemories } from './joined-memories.ts'
import { forgetFiledMeeting } from './meeting-facts.ts'

export async function forgetMeeting(id: string): Promise<void> {
  await forgetFiledMeeting(id)
  await forgetLearnt(({ source = '' }) => meetingOfSource(source)?.id === id)
}

/** Memories that were made of a dictation at night don't say of which one, but have only words of it. */
export async function forgetDictation({ result }: Pick<DictationHistoryEntry, 'result'>): Promise<void> {
  const said = { description: 'user', body: result }
  await forgetLearnt((memory) => memory.source === 'dictation' && saysAllOf(said, memory))
}

/**
 * Deletes these memories, except those that were said elsewhere, too, and those that the user has changed. What was joined with them at
 * night stays.
 */
export async function forgetLearnt(isMeant: (memory: MemoryEntry) => boolean): Promise<void> {
  const evidence = loadEvidence()
  const tidied = tidiedMemories()
  const restOf = restWithout(isMeant, tidied)
  for (const memory of await loadMemories()) {
    const { name } = memory
    const rest = restOf(memory)
    const isSaidElsewhere = (evidence.get(name)?.count ?? 1) > 1
    if (!rest || isSaidElsewhere || isEditedByHand(memory) || lastWriter(name) === 'user') continue
    await deleteMemory(name, 'meeting')
    await separateMemories(rest)
    outdateTextsAboutUser()
  }
  // The user isn't offered any more to bring these back.
  for (const { memory } of tidied) if (isMeant(memory)) logChange(memory.name, 'delete', 'meeting')
}
