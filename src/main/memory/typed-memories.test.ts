/*
 * Checks how a typed sentence becomes a memory and how a correction changes one, from the model's
 * reply to what is stored. A test first sets the reply with `answer`, then calls `rememberText`,
 * and compares the result with what the memories hold afterwards. Most replies are poor on
 * purpose: broken, late, or wrong in one word, and the typed text has to survive them. The tests
 * of corrections set no reply; they store a memory with `saveMemory` and then pass
 * `updateMemoryBody` the new text together with the old one it was based on.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../testing/models.ts'
import { restoreMemory, saveMemory } from './change-memories.ts'
import { loadMemories, readMemory } from './memories.ts'
import { rememberText, updateMemoryBody } from './typed-memories.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()
// Only `Date` is faked, so timers still run and nothing that waits gets stuck. Months count from
// zero: this is 29 October, 15:00 local time.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 9, 29, 15) }))

/**
 * Sorted, so that tests don't depend on the order of loading. Expected lists must be sorted as
 * well.
 */
const bodies = async () => (await loadMemories()).map(({ body }) => body).sort()

test('remembers a sentence with the name, the type and the aliases that a model has found', async () => {
  answer(
    IN_HOUSE,
    saying({
      name: 'Likes Oolong',
      description: 'Likes oolong tea',
      type: 'preference',
      body: 'The user likes oolong tea.',
      aliases: ['tea', '乌龙茶'],
    }),
  )
  expect(await rememberText(' I like oolong tea ')).toMatchObject({
    action: 'add',
    name: 'likes-oolong',
    type: 'preference',
    body: 'The user likes oolong tea.',
    aliases: ['tea', '乌龙茶'],
    source: 'you',
  })
  await expect(rememberText(' \n')).rejects.toThrow('empty')
})

// The replies fail at different stages: no reply at all, JSON that can't be parsed, fields of the
// wrong type, and a well-formed memory that has nothing to do with the sentence.
test.each([
  ['nothing', { status: 503 }],
  ['half a JSON', saying('{"name":"nuts","body":"The us')],
  ['nonsense', saying({ name: '过敏', description: 7, type: 'allergy', body: ['x'] })],
  ['something else', saying({ name: 'weather', description: 'Sunny', type: 'fact', body: 'It is sunny.' })],
])('keeps what the user typed when the model answers %s', async (_, reply) => {
  answer(IN_HOUSE, reply)
  const saved = await rememberText('Mara is allergic to nuts')
  expect(saved).toMatchObject({ description: 'Mara is allergic to nuts', body: 'Mara is allergic to nuts' })
  expect(readMemory(saved.name)?.body).toBe('Mara is allergic to nuts')
})

test.each([
  ['Mara is allergic to nuts', 'Tom is allergic to nuts'],
  ['Ann Lee is a designer at Kestrel', 'Bob Lee is a designer at Kestrel'],
  ['李明对坚果过敏', '李华对坚果过敏'],
])('"%s" and "%s" become two memories, even if the model gives both the same name', async (one, other) => {
  // Echoes the last message of the request, so the bodies differ just as the typed sentences do,
  // while name and alias are equal. A save that went by the name would overwrite the first memory.
  answer(IN_HOUSE, ({ body }) => {
    const typed = JSON.parse(body).messages.at(-1).content
    return saying({ name: 'the-same', description: typed, type: 'fact', body: typed, aliases: ['same'] })
  })
  await rememberText(one)
  expect((await rememberText(other)).action).toBe('add')
  expect(await bodies()).toEqual([one, other].sort())
})

test('keeps what the user typed when the model changes a number or a name', async () => {
  // The reply differs from the typed text in one particular only, 8 for 9 here and one name for
  // another below, so likeness alone would let it pass.
  answer(IN_HOUSE, saying({ name: 'birthday', body: 'Birthday of Mara: May 8' }))
  expect((await rememberText('Birthday of Mara: May 9')).body).toBe('Birthday of Mara: May 9')
  answer(IN_HOUSE, saying({ name: 'mara', body: 'Мила живёт в Берлине' }))
  expect((await rememberText('Мара живёт в Берлине')).body).toBe('Мара живёт в Берлине')
})

test('keeps every word of a text that is too long for the model', async () => {
  answer(IN_HOUSE, saying({ name: 'mara', body: 'Mara hates nuts' }))
  // Comes to 1232 characters. The exception about the almonds stands at the very end, where a
  // shortened text would lose it.
  const typed = `Mara hates nuts${' and so do I'.repeat(100)}, but not almonds`
  expect((await rememberText(typed)).body).toBe(typed)
})

test('keeps what the user typed when the model is too slow', async () => {
  answer(IN_HOUSE, { neverEnds: true })
  // Kept before the spy replaces it; calling `AbortSignal.timeout` inside the mock would call the
  // mock again without end.
  const limit = AbortSignal.timeout
  // Shortens the timeout of twenty seconds.
  const limits = vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => limit(ms === 20_000 ? 50 : ms))
  expect(await rememberText('Mara is allergic to nuts')).toMatchObject({ body: 'Mara is allergic to nuts' })
  limits.mockRestore()
})

test('several sentences that are typed quickly are all remembered, and a repeated one only once', async () => {
  let asked = 0
  answer(IN_HOUSE, ({ body }) => {
    const typed = JSON.parse(body).messages.at(-1).content
    // Models often choose another name for the same sentence.
    return saying({ name: `nuts-${++asked}`, description: typed, type: 'fact', body: typed })
  })
  // All three calls start before any has finished. The repeated sentence gets a different name
  // each time, so it can't be recognised by that.
  await Promise.all(['Mara hates nuts', 'Tom loves nuts', 'Tom loves nuts'].map(rememberText))
  expect(await bodies()).toEqual(['Mara hates nuts', 'Tom loves nuts'])
})

// In the first two rows the city in the description is gone from the new text, so that text
// becomes the description. "Berlin, Mitte" still bears the description out, and a blank correction
// leaves nothing to replace it with.
test.each([
  ['Lives in Berlin', 'The user lives in Berlin.', 'The user lives in Paris.', 'The user lives in Paris.'],
  ['用户住在柏林', '用户住在柏林。', '用户住在巴黎。', '用户住在巴黎。'],
  ['Lives in Berlin', 'The user lives in Berlin.', 'The user lives in Berlin, Mitte.', 'Lives in Berlin'],
  ['Lives in Berlin', 'The user lives in Berlin.', ' ', 'Lives in Berlin'],
])(
  'the description "%s" is replaced when correcting "%s" to "%s" makes it wrong',
  async (description, before, after, described) => {
    await saveMemory({ name: 'home', description, body: before })
    expect(await updateMemoryBody('home', after, before)).toMatchObject({
      description: described,
      body: after.trim(),
    })
  },
)

test('a correction changes the text of a memory and confirms it, and does not bring back a deleted one', async () => {
  await saveMemory({
    name: 'tea',
    description: 'Tea',
    body: 'Oolong',
    type: 'preference',
    status: 'provisional',
  })
  expect(await updateMemoryBody('tea', ' Green ', 'Oolong')).toMatchObject({
    body: 'Green',
    type: 'preference',
    description: 'Tea',
  })
  expect(readMemory('tea')?.status).toBeUndefined()
  // A name without a memory gives null, and the next line makes sure that none was created by the
  // attempt.
  expect(await updateMemoryBody('gone', 'Green', 'Oolong')).toBeNull()
  expect(readMemory('gone')).toBeNull()
})

test('a correction keeps what was added to the memory meanwhile, and can be undone until the next change', async () => {
  const tea = (await saveMemory({
    name: 'tea',
    description: 'Drinks oolong',
    body: 'Oolong\nNo sugar\nNot after five',
    date: Date.parse('2026-01-02'),
  }))!
  // The correction was based on two lines, but the memory has three by now. Only the difference is
  // applied: "Oolong" becomes "Green", and "Not after five" stays.
  const { body, before } = (await updateMemoryBody('tea', 'Green\nNo sugar', 'Oolong\nNo sugar'))!
  expect(body).toBe('Green\nNo sugar\nNot after five')
  await restoreMemory(before)
  // Compares the whole entry, not just the body, with what the first save returned.
  expect(readMemory('tea')).toEqual(tea)

  const again = (await updateMemoryBody('tea', 'Green', tea.body))!
  // This later change makes `again.before` outdated: restoring it would wipe out "Black", so it
  // has to be refused.
  await saveMemory({ name: 'tea', body: 'Black' })
  await expect(restoreMemory(again.before)).rejects.toThrow('changed since')
  expect(readMemory('tea')?.body).toBe('Black')
})
