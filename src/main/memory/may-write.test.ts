/*
 * Checks who may write which memory, by saving, changing and deleting memories in a fresh home and
 * reading the result back. The outcome depends on the writer given as `by`, on the marks for
 * private matters and quoted mail, and on the list of forgotten memories. The marks have to
 * survive each kind of change tried here. The forgotten list keeps Ombrel from learning deleted
 * things again, until the user mentions them. Order matters in these tests: a memory has to exist
 * before it can be deleted, and a deletion made by hand is noticed at a later load or save.
 */
import { readdirSync, renameSync, rmSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { mayQuoteMail } from '../../shared/memory-source.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../testing/models.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import {
  deleteMemory,
  isWriteBlocked,
  type MemorySaveInput,
  restoreMemory,
  saveMemory,
  setMemoryAliases,
} from './change-memories.ts'
import { loadMemories, readMemory } from './memories.ts'
import { isSensitive, sensitiveQuery } from './private-topics.ts'
import { readProfileText, writeProfileText } from './profile.ts'
import { saveOrMergeMemory } from './save-or-merge.ts'
import { updateMemoryBody } from './typed-memories.ts'
import { tidyMemories } from './upkeep.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()

const forgotten = (): { name: string }[] => JSON.parse(readData('memory/.forgotten.json'))

// Without `by`, a write counts as Ombrel's own, so a private topic blocks it. "Health" with a
// capital is blocked as well.
test.each<[string, boolean, Partial<MemorySaveInput>]>([
  ['about health, from an answer of the assistant', false, { topic: 'Health' }],
  ['marked as private, from a meeting', false, { sensitive: true, by: 'meeting' }],
  ['about money, from the tidying at night', false, { topic: 'money', by: 'gardener' }],
  ['about health, from the user', true, { topic: 'health', by: 'user' }],
  ['about work, from an answer of the assistant', true, { topic: 'work' }],
])('a new memory %s, is saved: %s', async (_, isWritten, input) => {
  // Asked before the save, so that the forecast and the real result are compared for the same
  // empty store.
  expect(isWriteBlocked({ name: 'x', ...input })).toBe(!isWritten)
  expect((await saveMemory({ name: 'x', ...input })) !== null).toBe(isWritten)
  expect(readMemory('x') !== null).toBe(isWritten)
})

test('Ombrel may update a private memory that the user has asked for', async () => {
  await saveMemory({ name: 'x', topic: 'health', by: 'user' })
  // The update names no topic, and the stored one is kept. It passes although the gardener could
  // not have created this memory, because the memory is private already.
  expect(await saveMemory({ name: 'x', body: 'more', by: 'gardener' })).toMatchObject({ topic: 'health' })
  expect(isSensitive(readMemory('x')!)).toBe(true)
})

const PRESSURE = { name: 'pressure', description: 'Blood pressure', body: 'The user has 150 to 95.' }

test.each<[string, Partial<MemorySaveInput>, () => Promise<unknown>]>([
  ['the assistant gives it another topic', {}, () => saveMemory({ ...PRESSURE, topic: 'family' })],
  [
    'only its mark says so and it gets another topic',
    { topic: 'life', sensitive: true },
    () => saveMemory({ ...PRESSURE, topic: 'work', sensitive: false }),
  ],
  ['the user corrects its text', {}, () => updateMemoryBody('pressure', 'It is 140.', PRESSURE.body)],
  ['it is tidied', {}, () => setMemoryAliases('pressure', ['heart'], { topic: 'life' })],
  [
    'a memory that says the same is merged into it',
    {},
    () => saveOrMergeMemory({ ...PRESSURE, name: 'news', topic: 'life', decide: false, by: 'user' }),
  ],
  [
    'the user repeats it and now calls it private',
    { topic: 'life', body: `${PRESSURE.body} So they said.` },
    () => {
      // The model finds nothing new in the text, so no text has to be written. The mark must be
      // taken over all the same.
      answer(IN_HOUSE, saying({ action: 'noop', name: 'pressure' }))
      return saveOrMergeMemory({ ...PRESSURE, sensitive: true, by: 'user' })
    },
  ],
  [
    'a version from before it was marked as private is restored',
    { topic: 'life' },
    async () => {
      // `before` is the state without the mark. Restoring it brings back the old text, but must
      // not bring back the missing mark.
      const { before } = (await updateMemoryBody('pressure', 'It is 140.', PRESSURE.body))!
      await saveMemory({ ...PRESSURE, body: 'It is 140.', sensitive: true, by: 'user' })
      await restoreMemory(before)
      // Without this check the case would also pass if nothing had been restored, since the memory
      // would simply still be private.
      expect(readMemory('pressure')?.body).toBe(PRESSURE.body)
    },
  ],
  [
    'another editor has written "Yes" for its mark',
    {},
    async () => writeData('memory/pressure.md', '---\nsensitive: Yes\n---\n\n150 to 95'),
  ],
])('a private memory stays private when %s', async (_, marked, change) => {
  // `marked` comes last so that a case can replace the topic. Saving as the user is needed,
  // because Ombrel itself may not create a private memory.
  await saveMemory({ ...PRESSURE, topic: 'health', by: 'user', ...marked })
  await change()
  // The list has exactly one entry, which also shows that a merge left no second memory behind.
  expect((await loadMemories()).map((memory) => [memory.name, isSensitive(memory)])).toEqual([
    ['pressure', true],
  ])
})

test('a private matter that is told again under another topic is private, even if a model takes it for news', async () => {
  await saveMemory({ ...PRESSURE, topic: 'health', by: 'user' })
  answer(IN_HOUSE, saying({ action: 'add' }))
  // "by day" makes this differ from the stored text, and the model's "add" keeps it from being
  // merged. It becomes pressure-2, with a harmless topic and no mark of its own, and still has to
  // be private.
  const again = { name: 'pressure', description: 'Blood pressure', body: 'The user has 150 to 95 by day.' }
  expect(await saveOrMergeMemory({ ...again, topic: 'life', by: 'user' })).toMatchObject({ action: 'add' })
  // This shares "The user has" and "by day" with the private memories. Such common words must not
  // be enough to make it private.
  await saveOrMergeMemory({ name: 'tea', body: 'The user has tea by day.', topic: 'life', by: 'user' })
  const memories = await loadMemories()
  expect(memories.map((memory) => [memory.name, isSensitive(memory)]).sort()).toEqual([
    ['pressure', true],
    ['pressure-2', true],
    ['tea', false],
  ])
})

/**
 * Holds the whole text of PRESSURE and a little more, so that it is merged into that memory
 * despite its other name.
 */
const LONGER = { name: 'news', description: 'Blood pressure', body: `${PRESSURE.body} Says Eve.` }

// The mark can come from either side: from the stored memory in the first three cases, from the
// incoming one in the last. Even a replacement by the user that says `quotesMail: false` doesn't
// remove it. In the second case nothing but the source hints at a mail, yet the file must spell
// the mark out in the end.
test.each<[string, MemorySaveInput, () => Promise<unknown>]>([
  [
    'the user corrects it',
    { ...PRESSURE, quotesMail: true },
    () => updateMemoryBody('pressure', 'It is 140.', ''),
  ],
  ['it is tidied', { ...PRESSURE, source: 'read in chat' }, () => setMemoryAliases('pressure', ['heart'])],
  [
    'another one replaces it',
    { ...PRESSURE, quotesMail: true },
    () =>
      saveOrMergeMemory({
        ...PRESSURE,
        source: 'chat',
        quotesMail: false,
        by: 'user',
        replacesNamesake: true,
      }),
  ],
  [
    'it is merged into one without the mark',
    PRESSURE,
    () => saveOrMergeMemory({ ...LONGER, source: 'chat', quotesMail: true, decide: false }),
  ],
])('a memory that may repeat a mail keeps its mark when %s', async (_, memory, change) => {
  await saveMemory(memory)
  await change()
  expect(readData('memory/pressure.md')).toContain('quotesMail: true')
  expect((await loadMemories()).map(mayQuoteMail)).toEqual([true])
})

test('what was read in the chat counts as a mail unless it is marked as none', async () => {
  const memory = { ...PRESSURE, source: 'read in chat' }
  // An explicit false outweighs the source. It is checked on the returned memory and again after
  // reading, since a mark lost in the file would turn the answer back to true.
  expect(mayQuoteMail((await saveMemory({ ...memory, quotesMail: false }))!)).toBe(false)
  expect(mayQuoteMail(readMemory('pressure')!)).toBe(false)
  writeData('memory/earlier.md', '---\nsource: read in chat\n---\n\nPay Eve')
  expect(mayQuoteMail(readMemory('earlier')!)).toBe(true)
})

test('Ombrel adds nothing private to a memory that was not private, but may mark it', async () => {
  await saveMemory({ name: 'ann', body: 'Ann likes tea.' })
  // The stored memory isn't private, so adding a private matter is refused as a whole. The next
  // save leaves the text as it was and adds just the mark, which is allowed.
  expect(await saveMemory({ name: 'ann', body: 'Ann likes tea, and earns 90k.', topic: 'money' })).toBeNull()
  expect(await saveMemory({ name: 'ann', body: 'Ann likes tea.', sensitive: true })).not.toBeNull()
})

// "investigate" contains "invest" and "syntax" contains "tax", so parts of longer words must not
// count. Upper case makes no difference, as "Salary" shows.
test.each([
  ['我最近血压怎么样', true],
  ['what was my Salary review about', true],
  ['what am I allergic to?', true],
  ["what did the client's quote say", false],
  ['please investigate this syntax error', false],
])('the question "%s" is about health or money: %s', (question, isPrivate) => {
  expect(sensitiveQuery(question)).toBe(isPrivate)
})

const DURIAN = { description: 'The user loves durian', aliases: ['榴莲', 'durian'] }

test('Ombrel does not learn again what the user has deleted, until the user mentions it again', async () => {
  await saveMemory({ name: 'likes-durian', ...DURIAN })
  await deleteMemory('likes-durian', 'user')
  expect(forgotten()).toMatchObject([{ name: 'likes-durian', ...DURIAN }])
  // The deleted name is enough to block a save, whatever the description says. The next save has a
  // new name and is blocked by its likeness to the deleted memory.
  expect(await saveMemory({ name: 'likes-durian', description: 'anything' })).toBeNull()
  expect(await saveMemory({ name: 'durian-fan', ...DURIAN })).toBeNull()
  expect(await saveMemory({ name: 'short-answers', description: 'Prefers short answers' })).not.toBeNull()

  // The user's own save removes the entry even though the names differ, and from then on Ombrel
  // may write under the old name too.
  await saveMemory({ name: 'durian-fan', ...DURIAN, by: 'user' })
  expect(forgotten()).toEqual([])
  expect(await saveMemory({ name: 'likes-durian', ...DURIAN })).not.toBeNull()
  // A deletion by the gardener is mere tidying and leaves no entry in the list.
  await deleteMemory('likes-durian', 'gardener')
  expect(forgotten()).toEqual([])
})

test('a memory whose file the user has deleted by hand does not come back by itself', async () => {
  const durian = { name: 'likes-durian', ...DURIAN }
  await saveMemory({ ...durian, by: 'meeting' })
  rmSync(dataPath('memory', 'likes-durian.md'))
  // Nothing is loaded between the removal and this save, so saving has to notice by itself that
  // the file has gone.
  expect(await saveMemory({ ...durian, by: 'meeting' })).toBeNull()
  expect(await saveMemory({ ...durian, by: 'user' })).not.toBeNull()
  await deleteMemory('likes-durian', 'gardener')
  // The gardener's deletion took the file away as well, but must not be mistaken for one made by
  // hand.
  expect(await saveMemory({ ...durian, by: 'meeting' })).not.toBeNull()
})

test('a memory that was deleted with another program is as forgotten as one that was deleted in Ombrel', async () => {
  await saveMemory({ name: 'likes-durian', ...DURIAN, by: 'meeting' })
  const page = readData('memory/likes-durian.md')
  writeProfileText('- Loves durian', Date.now())
  expect(readProfileText()).toContain('durian')
  // Moves the clock on by a minute, so that the deletion is found later than the time given to the
  // profile.
  vi.useFakeTimers({ now: Date.now() + 60_000, toFake: ['Date'] })
  rmSync(dataPath('memory', 'likes-durian.md'))
  // Loading is the step that notices the missing file. It also empties the profile, which might
  // still repeat what was deleted.
  await loadMemories()
  expect(readProfileText()).toBe('')
  expect(await saveMemory({ name: 'durian-fan', ...DURIAN, by: 'meeting' })).toBeNull()

  // Putting the file back by hand makes the memory count again, as the profile shows after the
  // tidying.
  writeData('memory/likes-durian.md', page)
  writeData('memory/by-hand.md', 'I hate opera')
  writeData('memory/also-by-hand.md', 'I live in Leeds')
  await tidyMemories()
  expect(readProfileText()).toContain('durian')
  // This file was written by hand and never went through saveMemory, but its removal must be
  // noticed too. The whole profile is emptied, although the other two memories remain.
  rmSync(dataPath('memory', 'by-hand.md'))
  await loadMemories()
  expect(readProfileText()).toBe('')
  vi.useRealTimers()
})

test('a memory whose file gets another name is not forgotten, and goes on learning', async () => {
  await saveMemory({ name: 'likes-durian', ...DURIAN, by: 'meeting' })
  await loadMemories()
  renameSync(dataPath('memory', 'likes-durian.md'), dataPath('memory', 'fruit.md'))
  await loadMemories()
  // Uses the old name on purpose: the news has to reach the renamed memory, neither being blocked
  // as forgotten nor creating a second one.
  const news = {
    name: 'likes-durian',
    ...DURIAN,
    body: 'Above all the one from Penang',
    by: 'meeting',
  } as const
  await saveOrMergeMemory({ ...news, decide: false })
  expect(await loadMemories()).toMatchObject([{ name: 'fruit', body: news.body }])
})

test('what the user mentions again can be learned again, even if several memories of it were deleted', async () => {
  for (const name of ['durian-fan', 'likes-durian']) {
    await saveMemory({ name, ...DURIAN, by: 'gardener' })
  }
  // A loop of its own, because deleting the first memory at once would block the gardener from
  // saving the second, which has the same description.
  for (const name of ['durian-fan', 'likes-durian']) await deleteMemory(name, 'user')
  // One mention has to clear both entries. If durian-fan stayed in the list, its likeness would
  // still block the save below.
  await saveMemory({ name: 'likes-durian', ...DURIAN, by: 'user' })
  expect(await saveMemory({ name: 'likes-durian', ...DURIAN, body: 'No longer' })).not.toBeNull()
})

// The two memories of each pair share much of their wording and differ mainly in who or what they
// are about. Mara and Tom, for example, both have "boss" in the name and "reports to Lena" in the
// description. Likeness of words alone would therefore block too much.
test.each<[string, MemorySaveInput, MemorySaveInput]>([
  [
    'colleagues met in the same meetings',
    {
      name: 'person-ann-lee',
      description: 'Ann Lee — in 5 of your recorded meetings',
      aliases: 'ann lee, colleague, 同事',
    },
    {
      name: 'person-bob-kim',
      description: 'Bob Kim — in 4 of your recorded meetings',
      aliases: 'bob kim, colleague, 同事',
    },
  ],
  [
    'meetings of one weekday',
    {
      name: 'rhythm-design-sync-mon-1000',
      description: 'Design sync · every Monday 10:00',
      aliases: 'weekly, 例会, 每周',
    },
    {
      name: 'rhythm-sales-sync-mon-1000',
      description: 'Sales sync · every Monday 10:00',
      aliases: 'weekly, 例会, 每周',
    },
  ],
  [
    'people with one boss',
    { name: 'mara-boss', description: 'Mara reports to Lena' },
    { name: 'tom-boss', description: 'Tom reports to Lena' },
  ],
  [
    'people with one allergy',
    { name: '王伟过敏', description: '王伟对花生过敏' },
    { name: '王芳过敏', description: '王芳对花生过敏' },
  ],
  [
    'people of one surname',
    { name: 'ann-lee', type: 'person', description: 'Ann Lee works at Kestrel as an engineer' },
    { name: 'bob-lee', type: 'person', description: 'Bob Lee works at Kestrel as an engineer' },
  ],
])('memories about %s: deleting one does not keep Ombrel from learning the other', async (_, one, other) => {
  await saveMemory(one)
  await deleteMemory(one.name, 'user')
  expect(await saveMemory({ ...one, by: 'calendar' })).toBeNull()
  expect(await saveMemory({ ...other, by: 'calendar' })).not.toBeNull()
  // When the user mentions the other one, the first stays deleted.
  await saveMemory({ ...other, by: 'user' })
  expect(await saveMemory({ ...one, by: 'calendar' })).toBeNull()
})

test('a deleted person is not learned again under a longer name', async () => {
  const ann = { type: 'person', description: 'Ann Lee works at Kestrel' }
  await saveMemory({ name: 'ann-lee', ...ann })
  await deleteMemory('ann-lee', 'user')
  // The longer name contains the full name of the deleted person. Sharing a surname, as in the
  // cases above, is not enough.
  expect(await saveMemory({ name: 'colleague-ann-lee', ...ann })).toBeNull()
})

test('a damaged list of deleted memories blocks nothing, and is kept under another name', async () => {
  writeData('memory/.forgotten.json', '[{"name": "x"')
  await saveMemory({ name: 'x' })
  // This deletion has to write a new list. The unreadable one is set aside first, so its content
  // isn't overwritten.
  await deleteMemory('x', 'user')
  expect(forgotten()).toMatchObject([{ name: 'x' }])
  const files = readdirSync(dataPath('memory'))
  const [damaged] = files.filter((file) => file.startsWith('.forgotten.json.bad-'))
  expect(readData(`memory/${damaged}`)).toBe('[{"name": "x"')
})

// An exception to the rule that a name deleted by the user stays blocked for Ombrel.
test('Ombrel may write the memory of its own abilities again after the user has deleted it', async () => {
  await saveMemory({ name: 'agent-skills', by: 'gardener' })
  await deleteMemory('agent-skills', 'user')
  expect(await saveMemory({ name: 'agent-skills', by: 'gardener' })).not.toBeNull()
})
