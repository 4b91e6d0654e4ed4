import { beforeEach, expect, test, vi } from 'vitest'
import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import { dateWindow } from '../../../shared/dates/date-window.ts'
import { type Clues, rankMemories } from './rank-memories.ts'

const NOW = new Date(2026, 9, 29, 15).getTime()
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: NOW }))

const daysAgo = (days: number) => NOW - days * 86_400_000

function memory(name: string, fields: Partial<MemoryEntry> = {}): MemoryEntry {
  return { name, description: '', type: 'fact', updatedAt: daysAgo(40), body: '', ...fields }
}

const likes = memory('likes-pasta', { description: 'Loves Italian noodles', aliases: ['意面', 'pasta'] })
const kestrel = memory('kestrel-renewal', { type: 'project', description: 'Renewal of the Kestrel contract' })
const parking = memory('parking-spot', { description: 'Parks on level 2' })

async function ranked(question: string, memories: MemoryEntry[], clues?: Clues, most = 8): Promise<string[]> {
  return (await rankMemories(question, memories, most, clues)).map(({ name }) => name)
}

test.each([
  ['她喜欢意面吗', 'likes-pasta'],
  ['any pasta tonight?', 'likes-pasta'],
  ["what is Kestrel's status", 'kestrel-renewal'],
])('"%s" finds only %s, by its words', async (question, name) => {
  expect(await ranked(question, [parking, kestrel, likes])).toEqual([name])
})

test('of two memories that are otherwise alike, the one with a further clue comes first', async () => {
  const one = memory('one', { description: 'Budget of the spring fair' })
  const other = memory('other', { description: 'Budget of the autumn fair' })
  const first = async (clues: Clues) => (await ranked('the fair budget', [one, other], clues))[0]
  expect(await first({})).toBe('one')
  expect(await first({ semantic: ['other'] })).toBe('other')
  expect(await first({ related: ['other', 'gone'] })).toBe('other')
  expect(await first({ evidence: (name) => (name === 'other' ? 5 : 1) })).toBe('other')

  const old = { ...one, updatedAt: daysAgo(200) }
  expect((await ranked('the fair budget', [old, other]))[0]).toBe('other')
  expect((await ranked('the fair budget', [old, other], { lastUsed: () => daysAgo(3) }))[0]).toBe('one')
})

test('how often the user meets somebody is no news each night, but found by the name', async () => {
  const partner = memory('partner', { type: 'person', description: 'Partner is called Nadia' })
  const counts = ['Ann', 'Bo', 'Tom'].map((name, at) =>
    memory(name, {
      description: `${name}: in ${at + 3} of your meetings`,
      source: 'meeting',
      updatedAt: NOW,
    }),
  )
  const semantic = ['Ann', 'Bo', 'Tom', 'partner']
  const clues = { semantic, lastUsed: (name: string) => (name === 'partner' ? 0 : NOW) }
  expect(await ranked('what could I give as a present?', [...counts, partner], clues, 2)).toContain('partner')
  expect(await ranked('a mail to Tom', [...counts, partner], clues, 2)).toContain('Tom')
  expect(await ranked('what is new?', [...counts, partner])).toEqual([])
})

test('a question that names a day finds the memories from that day, without a word in common', async () => {
  const inJune = memory('moved-desk', { updatedAt: new Date(2026, 5, 3).getTime() })
  const window = dateWindow('what happened on June 3?')
  expect(await ranked('what happened on June 3?', [parking, inJune], { window })).toEqual(['moved-desk'])
})

test('a question about health finds all memories about health, and one about money only related ones', async () => {
  const allergy = memory('penicillin', { topic: 'health', updatedAt: daysAgo(300) })
  const salary = memory('salary-review', { topic: 'money', updatedAt: daysAgo(1) })
  const memories = [allergy, salary, memory('new-glasses', { topic: 'health', updatedAt: daysAgo(1) })]
  expect(await ranked('感冒了吃什么药', memories)).toEqual(['new-glasses', 'penicillin'])
  expect(await ranked("what is the client's budget?", memories)).toEqual(['salary-review'])
  expect(await ranked('how much did I pay for my glasses?', memories)).toContain('new-glasses')
})

test('a finished project is left out for questions about current work, but found by its name', async () => {
  const done = { ...kestrel, state: 'done' as const, updatedAt: daysAgo(1) }
  expect(await ranked('我现在在做什么项目', [done])).toEqual([])
  expect(await ranked('when did we finish kestrel?', [done])).toEqual(['kestrel-renewal'])
})

test('returns at most as many memories as wanted, and only those that may be shown', async () => {
  const many = Array.from({ length: 30 }, (_, at) => memory(`fair-${at}`, { updatedAt: daysAgo(at) }))
  expect(await ranked('the', many, {}, 5)).toEqual(['fair-0', 'fair-1', 'fair-2', 'fair-3', 'fair-4'])
  expect(await ranked('fair', many, { isWanted: ({ name }) => name === 'fair-29' })).toEqual(['fair-29'])
})
