/*
 * Checks which names relatedByEntity returns for questions in English and Chinese, and in which
 * order. One list of four memories serves all cases. Each case also writes a wiki page for Osprey,
 * so that a project known only to the knowledge base can lead to a memory that mentions it.
 */
import { expect, test } from 'vitest'
import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { relatedByEntity } from './related-memories.ts'

useFreshHome()

/**
 * Counts down, so each memory is older than the one before it and the order among mentions is
 * fixed.
 */
let age = 0
const memory = (name: string, type: MemoryEntry['type'], description: string, aliases?: string[]) =>
  ({ name, type, description, aliases, body: '', updatedAt: --age }) satisfies MemoryEntry

const memories = [
  memory('lunch', 'fact', 'Lunch at noon'),
  memory('ann-lee', 'person', "Ann Lee runs Kestrel's renewal", ['李安']),
  memory('kestrel', 'org', 'A client'),
  memory('spring-fair', 'project', 'With Ann Lee and the Osprey team', ['春季展']),
]

test.each([
  ['What is new at Kestrel?', ['kestrel', 'ann-lee']],
  ['李安最近怎么样', ['ann-lee', 'spring-fair']],
  ['春季展什么时候', ['spring-fair']],
  ['who likes kestrels?', []],
  // Osprey has no memory of its own, only a page in the knowledge base.
  ['what does osprey want?', ['spring-fair']],
])('"%s" finds the memories %j', async (question, related) => {
  writeData('wiki/default/wiki/projects/osprey.md', '# Osprey\n')
  expect(await relatedByEntity(question, memories)).toEqual(related)
})
