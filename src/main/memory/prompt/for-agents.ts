// Coding agents write texts that other people read. So of what Ombrel knows about people, the user and their patients, clients or
// employees included, agents get only what their task names. A topic such as "work" doesn't make a memory public: a model has chosen it.

import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import { mayQuoteMail } from '../../../shared/memory-source.ts'
import { namedIn } from '../../../shared/words/mentions.ts'
import { mentions } from '../../../shared/words/terms.ts'
import { userName } from '../../account/user-name.ts'
import { retells } from '../kept-words.ts'
import { loadMemories } from '../memories.ts'
import { isSensitive, sensitiveQuery } from '../private-topics.ts'

/** Matches what is no name by itself, such as the "de" of "Sara de Vries". */
const PART_OF_NAME = /^(?:\p{Ll}.*|(?:Frau|Herr|Mrs?|Ms|Dr|Prof)\.?)$/u
/** How a text may name a person. */
const namesOf = (person: string) => [
  person,
  ...person.split(/\s+/).filter((name) => !PART_OF_NAME.test(name)),
]

/** Returns a function that tells whether a task names the person or the matter of a memory. */
function isNamedIn(task: string): (memory: MemoryEntry) => boolean {
  const [isNamed, isAbout] = [namedIn(task), mentions(task)]
  return ({ people = [], description }) => people.flatMap(namesOf).some(isNamed) || isAbout(description)
}

/** Returns a function that tells whether an agent may get a memory for its task. */
export async function memoriesFor(task: string): Promise<(memory: MemoryEntry) => boolean> {
  const [isNamed, user] = [isNamedIn(task), await userName().catch(() => '')]
  const isAboutSomebody = (memory: MemoryEntry) => {
    const { type, topic = 'work', people = [], description, body } = memory
    const text = `${description} ${body}`
    const isOfWork = topic === 'work' || topic === 'ombrel'
    return (
      ['user', 'person'].includes(type) ||
      people.length > 0 ||
      !isOfWork ||
      isSensitive(memory) ||
      sensitiveQuery(text) ||
      namesOf(user).some(namedIn(text))
    )
  }
  return (memory) => !mayQuoteMail(memory) && (!isAboutSomebody(memory) || isNamed(memory))
}

/** Returns a function that tells whether a text repeats a private matter that Ombrel remembers, and that the task doesn't name. */
export async function privateMattersBeside(task: string): Promise<(text: string) => boolean> {
  const isNamed = isNamedIn(task)
  const isPrivate = (memory: MemoryEntry) => isSensitive(memory) || memory.topic === 'family'
  const others = (await loadMemories()).filter((memory) => isPrivate(memory) && !isNamed(memory))
  return (text) => others.some((memory) => retells(memory, text))
}
