// Forgets what Ombrel has learnt by itself from something that the user has deleted since.

import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import type { DictationHistoryEntry } from '../../../shared/contract/history.ts'
import { meetingOfSource } from '../../../shared/memory-source.ts'
import { deleteMemory } from '../change-memories.ts'
import { loadEvidence } from '../evidence.ts'
import { outdateTextsAboutUser } from '../forgotten.ts'
import { lastWriter } from '../history.ts'
import { saysAllOf } from '../kept-words.ts'
import { isEditedByHand, loadMemories } from '../memories.ts'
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

/** Deletes these memories, except those that were said elsewhere, too, and those that the user has changed. */
export async function forgetLearnt(isMeant: (memory: MemoryEntry) => boolean): Promise<void> {
  const evidence = loadEvidence()
  const gone = (await loadMemories()).filter(
    (memory) =>
      isMeant(memory) &&
      (evidence.get(memory.name)?.count ?? 1) === 1 &&
      lastWriter(memory.name) !== 'user' &&
      !isEditedByHand(memory),
  )
  for (const { name } of gone) await deleteMemory(name, 'meeting')
  if (gone.length > 0) outdateTextsAboutUser()
}
