/*
 * Checks the order of precedence in `groupOf`, with a real name finder in place of the page's list
 * of people.
 */
import { expect, test } from 'vitest'
import type { MemoryMeta } from '../../../src/shared/contract/bot-memory.ts'
import { nameFinder } from '../../../src/shared/words/names-in-text.ts'
import { groupOf } from './memory-groups.ts'

const peopleIn = nameFinder([{ name: 'Lena Max', aliases: ['Lena', '王伟'], kind: 'person' }])

// Rows with two clues show which one wins: a person stays under people despite the topic, and a
// user memory from usage goes to Ombrel. "Lenasoft" must not count as Lena.
test.each<[string, Partial<MemoryMeta>]>([
  ['people', { type: 'person', topic: 'ombrel' }],
  ['instructions', { type: 'instruction', source: 'usage' }],
  ['schedule', { type: 'commitment' }],
  ['ombrel', { type: 'user', source: 'usage' }],
  ['ombrel', { type: 'preference', source: 'summary edit' }],
  ['ombrel', { type: 'fact', topic: 'ombrel' }],
  ['about', { type: 'user', source: 'chat', description: 'Works with Lena' }],
  ['people', { type: 'project', description: "Lena's review" }],
  ['people', { type: 'fact', aliases: ['王伟'] }],
  ['work', { type: 'project', description: 'A review at Lenasoft' }],
  ['other', { type: 'fact', description: 'The door sticks' }],
])('the group "%s" has a memory with %j', (group, changes) => {
  // The changes come last, so they override this neutral fact.
  const memory = { name: 'x', description: '', type: 'fact', updatedAt: 0, ...changes } as MemoryMeta
  expect(groupOf(memory, (text) => peopleIn(text).size > 0)).toBe(group)
})
