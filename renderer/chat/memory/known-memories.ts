// The list of memories. The page keeps it when the drawer closes, so that it can be shown at once the next time.

import { create } from 'zustand'
import type { MemoryMeta, MemoryVersion } from '../../../src/shared/contract/bot-memory.ts'
import { nameFinder } from '../../../src/shared/words/names-in-text.ts'
import { createKnownList } from '../../app/known-list.ts'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'

const withId = (memory: MemoryMeta) => ({ ...memory, id: memory.name })

const memories = createKnownList<ReturnType<typeof withId>, MemoryVersion>({
  list: async () => (await ombrel.bot.memories()).map(withId),
  onChanged: ombrel.bot.onMemoriesChanged,
  restore: ombrel.bot.memoryRestore,
})

export const useMemories = memories.use
export const loadMemories = memories.load

/** Loads the list now and after each change. Returns a function that stops this. */
export function followMemories(): () => void {
  void loadPeople()
  return memories.follow()
}

interface People {
  /** Tells whether a text contains the name of a person whom the user knows. Null until the names are loaded. */
  areNamedIn: ((text: string) => boolean) | null
}

export const usePeople = create<People>(() => ({ areNamedIn: null }))

async function loadPeople(): Promise<void> {
  const entities = await ombrel.wiki.entities().catch(() => [])
  const peopleIn = nameFinder(entities.filter(({ kind }) => kind === 'person'))
  usePeople.setState({ areNamedIn: (text) => peopleIn(text).size > 0 })
}

const REMOVAL = {
  en: {
    done: 'Memory deleted',
    refused: "Couldn't delete",
    notRestored: "Couldn't bring the memory back — try again.",
  },
  zh: { done: '已删除', refused: '删不掉', notRestored: '没能恢复，再试一次' },
}

export function forgetMemory(memory: MemoryMeta): void {
  void memories.remove(withId(memory), ombrel.bot.memoryDelete(memory.name), REMOVAL[languageNow()])
}
