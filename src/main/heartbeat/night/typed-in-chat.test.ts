import { afterEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, questions, saying } from '../../../testing/models.ts'
import { conversation } from '../../chat/conversation.ts'
import { deleteMemory, memoryForgotten, saveMemory } from '../../memory/change-memories.ts'
import { loadMemories } from '../../memory/memories.ts'
import { readDay } from '../review/read-day.ts'
import { gardenMemories } from './garden-pass.ts'
import { learnNothingAbout } from './typed-in-chat.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] }, power: { isOnline: () => true } })
memoryForgotten.on(learnNothingAbout)
afterEach(() => void vi.useRealTimers())

test('what the user has had forgotten isn’t learnt again from another message about it', async () => {
  vi.useFakeTimers({ now: Date.parse('2026-11-02T12:00'), toFake: ['Date'] })
  vi.spyOn(console, 'log').mockReturnValue()
  const chat = await conversation()
  for (const content of ['Mia moved out on Sunday, I am alone now.', 'I broke up with Mia.']) {
    await chat.add({ role: 'user', content })
    vi.setSystemTime(Date.now() + 60_000)
  }
  await saveMemory({
    name: 'mia',
    body: 'The user and Mia have separated',
    aliases: ['Mia', 'breakup'],
    source: 'chat',
    by: 'user',
  })
  await deleteMemory('mia', 'user')
  await vi.waitFor(() => expect(chat.rows.some(({ isForgotten }) => isForgotten)).toBe(true))
  vi.setSystemTime(Date.parse('2026-11-03T03:00'))
  answer(
    IN_HOUSE,
    saying({
      ops: [
        {
          action: 'save',
          name: 'mia-moved',
          body: 'Mia moved out on Sunday, I am alone now.',
          source: 'chat 1',
        },
      ],
    }),
  )
  await gardenMemories({ since: 0, isFull: true, sources: '', areSourcesNew: false })
  expect([
    questions().filter((question) => question.includes('Mia moved')).length,
    (await loadMemories()).map(({ body }) => body),
  ]).toEqual([0, []])
})

test('a promise still counts if the user has had something else forgotten about the same company', async () => {
  vi.useFakeTimers({ now: new Date('2026-11-12T12:00:00Z'), toFake: ['Date'] })
  const promise = 'I have to answer the tender of Globex by Monday, or we are out'
  const chat = await conversation()
  await chat.add({ role: 'user', content: promise })
  vi.setSystemTime(Date.now() + 60_000)
  const source = 'meeting: Pilot · 2026-11-10 · 2026-11-10/x'
  await saveMemory({ name: 'globex', body: 'Globex pays late', source, by: 'user' })
  await deleteMemory('globex', 'user')
  await vi.waitFor(() => expect(chat.rows[0]!.isForgotten).toBe('perhaps'))
  const day = await readDay('2026-11-12', { from: Date.parse('2026-11-11T21:00Z'), to: Date.now() + 1 })
  expect(day.text).toContain(promise)
})
