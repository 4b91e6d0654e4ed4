// Forgets what Ombrel has learnt by itself from something that the user has deleted since.

import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import type { DictationHistoryEntry } from '../../../shared/contract/history.ts'
import { timeOfDay } from '../../../shared/dates/day-labels.ts'
import { meetingOfSource } from '../../../shared/memory-source.ts'
import { reduceMemory } from '../change-memories.ts'
import { loadEvidence } from '../evidence.ts'
import { lastWriter, latestVersion, logChange } from '../history.ts'
import { retells, saysAllOf } from '../kept-words.ts'
import { isEditedByHand, loadMemories, readMemory } from '../memories.ts'
import { restWithout, tidiedMemories } from './joined-memories.ts'
import { forgetFiledMeeting } from './meeting-facts.ts'

export async function forgetMeeting(id: string): Promise<void> {
  const { at, names } = await forgetFiledMeeting(id)
  const isMeant = ({ source = '' }: MemoryEntry) => meetingOfSource(source)?.id === id
  // What it has changed in a memory from elsewhere is as it was before.
  for (const name of names) {
    const memory = readMemory(name)
    const before = memory && !isUsers(memory) && latestVersion(name, at)
    if (before) await reduceMemory(memory, [before])
  }
  await forgetLearnt(isMeant)
}

/**
 * Memories that were made of a dictation at night don't say of which one. They have only words of it, with the time at which it was
 * listed, or a model has reworded them.
 */
export async function forgetDictation({
  ts,
  result,
}: Pick<DictationHistoryEntry, 'ts' | 'result'>): Promise<void> {
  const said = { description: `user ${timeOfDay(new Date(ts))}`, body: result }
  await forgetLearnt(
    (memory) =>
      (memory.source === 'dictation' && saysAllOf(said, memory)) ||
      (memory.source === 'gardener' && retells(memory, result)),
  )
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
    const rest = restOf(memory)
    const isSaidElsewhere = (evidence.get(memory.name)?.count ?? 1) > 1
    if (rest && !isSaidElsewhere && !isUsers(memory)) await reduceMemory(memory, rest)
  }
  // The user isn't offered any more to bring these back.
  for (const { memory } of tidied) if (isMeant(memory)) logChange(memory.name, 'delete', 'meeting')
}

/** Whether the user has changed a memory. */
const isUsers = (memory: MemoryEntry) => isEditedByHand(memory) || lastWriter(memory.name) === 'user'
