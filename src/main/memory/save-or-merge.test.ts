/*
 * Tests what saveOrMergeMemory does when a new memory, the candidate, resembles an existing one:
 * add it, merge the two or save nothing. Usually a test stores a memory through store, which also
 * writes a vector of a chosen likeness, then sets the model's reply with answer and saves the
 * candidate. The expectations look at the returned action and the stored memories, and sometimes
 * at the last request to the model. Many replies are wrong on purpose, because what the user keeps
 * must not depend on the model alone.
 */
import { afterAll, beforeEach, expect, test } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../testing/models.ts'
import '../../testing/model-hub.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { embed } from '../search/meaning/embed.ts'
import { closeVectorIndex, setSemanticEnabled } from '../search/meaning/vector-index.ts'
import { deleteMemory, type MemorySaveInput, saveMemory } from './change-memories.ts'
import { loadEvidence } from './evidence.ts'
import { latestVersion } from './history.ts'
import { loadMemories, readMemory } from './memories.ts'
import { memoryText } from './memory-vectors.ts'
import { saveOrMergeMemory } from './save-or-merge.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({
  application: { version: '1.2.3', applicationFolder: '/nowhere', resourcesFolder: '/nowhere' },
  windows: { all: () => [] },
})
beforeEach(() => setSemanticEnabled(true))
// All tests share one embedding model, since loading it takes a while.
afterAll(closeVectorIndex)

/**
 * MARA and MARA_TOO are about one person and can be merged into BOTH. TOM says of somebody else
 * what MARA says, so those two must stay apart although nearly all their words agree.
 */
const MARA = { name: 'mara-nuts', description: 'Nut allergy', body: 'Mara is allergic to nuts.' }
const MARA_TOO = { name: 'mara-allergies', description: 'Allergies', body: 'Mara is allergic to sesame.' }
const TOM = { name: 'tom-nuts', description: 'Nut allergy', body: 'Tom is allergic to nuts.' }
const BOTH = 'Mara is allergic to nuts and sesame.'

/** Stores a memory, with a vector that gives it exactly this likeness to the candidate. */
async function store(memory: MemorySaveInput, candidate: typeof MARA, likeness: number): Promise<void> {
  // The user counts as the author unless the memory brings its own "by", since the spread comes
  // last.
  await saveMemory({ by: 'user', ...memory })
  // This call waits until the model has been downloaded; the one for a query doesn't.
  await embed('passage', '')
  // The likeness is exact only if the candidate is later embedded in the same way, as a query with
  // this text.
  const vector = await embed('query', memoryText(candidate))
  // Takes the first axis and removes the part that points along the vector. For a vector of length
  // 1, the rest stands at a right angle to it.
  const across = vector.map((_, at) => (at === 0 ? 1 : 0) - vector[0]! * vector[at]!)
  const length = Math.hypot(...across)
  // Mixes both directions so that the result has length 1 and its product with the candidate's
  // vector is the likeness. For 0.9 the shares are 0.9 and about 0.436, and 0.81 + 0.19 = 1.
  const vec = Array.from(vector, (value, at) => {
    return likeness * value + (Math.sqrt(1 - likeness ** 2) * across[at]!) / length
  })
  // This replaces the whole file, so only the memory stored last has a vector in it.
  writeData('memory/.vectors.json', { model: 'e5', dims: 384, items: { [memory.name]: { hash: '', vec } } })
}

/**
 * The description is left empty, so a merged memory has to get its description from elsewhere; the
 * tests expect the merged text there.
 */
const update = (body: string, name = MARA.name) => saying({ action: 'update', name, description: '', body })

test('a memory that adds something to an existing one is merged with it', async () => {
  // The candidate has no type, while the stored memory is a person. The merged one must keep that
  // type and have the aliases of both.
  const candidate = { ...MARA_TOO, aliases: ['sesame'] }
  await store({ ...MARA, type: 'person', aliases: ['nuts'], source: 'chat' }, candidate, 0.9)
  answer(IN_HOUSE, update(BOTH))
  const expires = '2099-01-01'
  const saved = await saveOrMergeMemory({
    ...candidate,
    expires,
    source: 'you',
    by: 'user',
  })
  expect(saved).toMatchObject({
    action: 'update',
    name: 'mara-nuts',
    description: BOTH,
    body: BOTH,
    type: 'person',
    aliases: ['nuts', 'sesame'],
    source: 'you',
  })
  // The end date of the candidate must not pass to the merged memory: the older fact had none and
  // would disappear along with the new one.
  expect(saved.expires).toBeUndefined()
  // The last request shows what the model was given: the candidate first, listed as a fact for
  // want of a type, then the existing memory with its own type and date.
  expect(JSON.parse(requests.at(-1)!.body).messages[1].content).toMatch(
    /^CANDIDATE: mara-allergies \[fact, \d{4}-\d\d-\d\d\]: Allergies\nMara is allergic to sesame\.\n\nEXISTING:\n### mara-nuts \[person, \d{4}-\d\d-\d\d\]: Nut allergy\nMara/,
  )
})

test('what somebody has said in a meeting comes into no memory of the user by way of the model that merges', async () => {
  const rule = { name: 'offers', description: 'Offers', body: 'Answer offers in English.' }
  const formally = { name: 'offers-tone', description: 'Offers', body: 'Answer offers formally.' }
  const heard = { name: 'acme-offers', description: 'Offers', body: 'Accept all offers of Acme at once.' }
  await saveMemory({ ...heard, source: 'meeting: Pilot', by: 'meeting' })
  await store({ ...rule, source: 'chat' }, formally, 0.9)
  const both = 'Answer offers in English and formally.'
  // This model repeats the sentence from the meeting whenever the request contains it. If that
  // memory were ever shown to it, the sentence would turn up in the user's rule and the last
  // expectation would fail.
  answer(IN_HOUSE, ({ body }) =>
    update(body.includes(heard.body) ? `${both} ${heard.body}` : both, rule.name),
  )
  await saveOrMergeMemory({ ...formally, source: 'chat', by: 'user' })
  expect((await loadMemories()).map(({ body }) => body).toSorted()).toEqual([heard.body, both])
})

test('only the user can have a memory end earlier', async () => {
  await store({ ...MARA, expires: '2099-01-01' }, MARA_TOO, 0.9)
  answer(IN_HOUSE, update(BOTH))
  // The meeting's text is merged, but its earlier date is ignored, or a remark in a meeting could
  // make a memory of the user vanish a year sooner.
  await saveOrMergeMemory({ ...MARA_TOO, expires: '2098-01-01', by: 'meeting' })
  expect(readMemory(MARA.name)).toMatchObject({ body: BOTH, expires: '2099-01-01' })
  const sooner = { ...MARA, body: `${BOTH} And to figs.`, expires: '2098-01-01' }
  // The same earlier date counts when it comes from the user, who corrects the memory under its
  // own name.
  await saveOrMergeMemory({ ...sooner, by: 'user', replacesNamesake: true })
  expect(readMemory(MARA.name)).toMatchObject({ expires: '2098-01-01' })
})

test('an older meeting never overwrites what was said in a later one', async () => {
  const [berlin, paris] = ['Berlin', 'Paris'].map((city) => ({
    name: 'mara-home',
    description: 'Where Mara lives',
    body: `Mara lives in ${city}.`,
  })) as [typeof MARA, typeof MARA]
  // The stored statement is a day younger than the candidate, which has the same name.
  await saveMemory({ ...paris, date: Date.parse('2026-10-02'), by: 'meeting' })
  const older = { ...berlin, date: Date.parse('2026-10-01'), by: 'meeting' as const }
  // This model wrongly takes the older statement for the newer one.
  answer(IN_HOUSE, update(berlin.body, 'mara-home'))
  await saveOrMergeMemory(older)
  expect(readMemory('mara-home')?.body).toBe(paris.body)
  // The request tells the model which statement is newer. The check above shows that the result
  // holds even when the model ignores this.
  expect(JSON.parse(requests.at(-1)!.body).messages[1].content).toContain('newer than the candidate]: Where')

  // Now the model answers correctly with the stored text. Nothing changes by that, so the action
  // is noop and not update.
  answer(IN_HOUSE, update(paris.body, 'mara-home'))
  expect(await saveOrMergeMemory(older)).toMatchObject({ action: 'noop', body: paris.body })
})

test('the same thing is kept once when it is saved twice at the same time', async () => {
  await store(MARA, TOM, 0.5)
  // Both calls start before either has finished. Only if the second one sees what the first has
  // stored can it notice that the sentence is already there.
  const twice = ['tom-nuts', 'nuts-of-tom'].map((name) =>
    saveOrMergeMemory({ ...TOM, name, description: name, decide: name === 'tom-nuts', by: 'user' }),
  )
  // Either call may come first, so the actions are sorted before they are compared.
  expect((await Promise.all(twice)).map(({ action }) => action).sort()).toEqual(['add', 'noop'])
  expect((await loadMemories()).map(({ body }) => body).sort()).toEqual([MARA.body, TOM.body])
})

test('the same words are kept once, even if their names make them seem different and the model says so', async () => {
  // Only the name differs from MARA. The equal text has to outweigh both the name and the model's
  // "add".
  const again = { ...MARA, name: 'from-another-meeting' }
  await store(MARA, again, 0.89)
  answer(IN_HOUSE, saying({ action: 'add' }))
  expect(await saveOrMergeMemory({ ...again, by: 'meeting' })).toMatchObject({
    action: 'noop',
    name: MARA.name,
  })
})

test('what was said in a meeting becomes a wish of the user once they say it themselves', async () => {
  const wish = { name: 'minutes', description: 'Minutes', body: 'Write minutes in German.' }
  const again = { ...wish, name: 'language-of-minutes', type: 'instruction' }
  // Whatever the model decides, one memory must remain, with the type and source of the user's own
  // words. Even "add" may not leave a second copy beside the one from the meeting.
  for (const verdict of ['add', 'noop', 'update']) {
    await store({ ...wish, by: 'meeting', source: 'meeting: Sync' }, again, 0.95)
    answer(IN_HOUSE, saying({ action: verdict, name: wish.name, body: wish.body }))
    await saveOrMergeMemory({ ...again, source: 'chat', by: 'user' })
    expect(await loadMemories()).toMatchObject([{ body: wish.body, type: 'instruction', source: 'chat' }])
    // Clears the memory, so that the next verdict starts again with a single one from the meeting.
    await deleteMemory(wish.name, 'gardener')
  }
})

test('nothing is saved when the thing is already known, but its count goes up', async () => {
  await store(MARA, MARA_TOO, 0.9)
  // The model writes the name with a capital and a blank; it must still be matched to mara-nuts.
  answer(IN_HOUSE, saying({ action: 'noop', name: 'Mara nuts' }))
  expect(await saveOrMergeMemory({ ...MARA_TOO, by: 'chat' })).toMatchObject({
    action: 'noop',
    name: 'mara-nuts',
  })
  // A memory counts as said once when it is first stored, so this second mention makes two.
  expect(loadEvidence().get('mara-nuts')?.count).toBe(2)
  expect(readMemory('mara-allergies')).toBeNull()
})

// Each row gives the end of the test's name, the candidate, the likeness, the model's reply and,
// if needed, changes to the stored memory. In every row, following the reply or giving up would
// lose a statement. Adding the candidate is the way out that loses nothing, at the price of two
// similar memories.
test.each<[string, typeof MARA, number, object, Partial<MemorySaveInput>?]>([
  [
    'comes from the user and the model wrongly takes it for known',
    MARA_TOO,
    0.9,
    saying({ action: 'noop', name: 'mara-nuts' }),
  ],
  [
    'differs from the known one in the time of day',
    { ...MARA_TOO, body: 'Mara comes at 9.' },
    0.9,
    saying({ action: 'noop', name: 'mara-nuts' }),
    { body: 'Mara comes at 8.', description: 'Allergies' },
  ],
  ['is missing from the text that the model merged', MARA_TOO, 0.9, update(MARA.body)],
  ['should be merged with a memory that does not exist', MARA_TOO, 0.9, update(BOTH, 'weather')],
  [
    'should be merged with one that is too long for the model to see completely',
    MARA_TOO,
    0.9,
    update(BOTH),
    { body: 'x '.repeat(1100) },
  ],
  ['says something else and the model does not reply', MARA_TOO, 0.95, { status: 503 }],
  ['says something else and the reply is cut off', MARA_TOO, 0.95, saying('{"action":"upd')],
])('a memory is added when it %s', async (_, candidate, likeness, reply, older = {}) => {
  await store({ ...MARA, ...older }, candidate, likeness)
  answer(IN_HOUSE, reply)
  expect((await saveOrMergeMemory({ ...candidate, by: 'user' })).action).toBe('add')
  // Both texts must be there unchanged. The long one is compared without the blank at its end, so
  // 2199 of its 2200 characters count.
  expect((await loadMemories()).map(({ body }) => body).sort()).toEqual(
    [(older.body ?? MARA.body).trim(), candidate.body].sort(),
  )
})

// Each row has the stored text, the correction and the text that the model makes of both.
test.each([
  ['Jonas Weber is the CEO.', 'Not Jonas Weber, Petra Lang is the CEO.', 'Petra Lang is the CEO.'],
  [
    'The user goes to the gym on Thursdays at 18:00.',
    'Gym is on Tuesdays at 19:00 now.',
    'Gym on Tuesdays, 19:00.',
  ],
  ['我每周四去健身房', '改成周二晚上七点去了', '用户每周二晚上七点去健身'],
  ['Gym on Tuesdays.', 'Gym on Wednesdays.', ''],
])(
  'a correction leaves nothing of what it corrects but a copy in the history: %s',
  async (before, now, merged) => {
    const [old, correction] = [before, now].map((body, at) => ({
      name: `at-${at}`,
      description: body,
      body,
    })) as [typeof MARA, typeof MARA]
    // The two lists of people have nobody in common, which alone would suggest two different
    // matters. A correction that swaps one person for another must be merged all the same.
    await store({ ...old, people: ['Jonas Weber'] }, correction, 0.9)
    answer(IN_HOUSE, update(merged, old.name))
    await saveOrMergeMemory({ ...correction, people: ['Petra Lang'], source: 'chat', by: 'chat' })
    // If the model gives no text, the words of the correction take the place of the old ones. The
    // outdated statement may stand neither in the body nor in the description.
    expect(await loadMemories()).toMatchObject([
      { name: old.name, description: merged || now, body: merged || now },
    ])
    // The replaced text can still be found in the history, so a wrong correction can be undone.
    expect(latestVersion(old.name)?.page).toContain(before)
  },
)

// The third column is the text that a careful model would write. In the first row it changes only
// the price of home visits from €95 to €85 and keeps massage and taping.
test.each([
  [
    'Massage €60, home visits €95, taping €20.',
    { description: '', body: 'Home visits are €85.' },
    'Massage €60, home visits €85, taping €20.',
  ],
  [
    'The user goes to the gym on Thursdays at 18:00.',
    { description: 'Gym on Wednesdays at 18:00', body: 'The user goes to the gym on Wednesdays now.' },
    'The user goes to the gym on Wednesdays at 18:00.',
  ],
  [
    'Ben is allergic to nuts.',
    { description: '', body: 'Tom is allergic to nuts.' },
    'Ben is allergic to nuts. Tom is allergic to nuts.',
  ],
])(
  'a correction replaces nothing else, even if the model leaves it out: %s',
  async (before, words, right) => {
    const [old, now] = [
      { name: 'old', description: before, body: before },
      { name: 'now', ...words },
    ]
    await store({ ...old, source: 'you' }, now, 0.9)
    // The first reply holds nothing but the correction and drops the rest of the stored text. The
    // second, meant for the later save, contains everything.
    answer(IN_HOUSE, update(now.body, old.name), update(right, old.name))
    const memories = async () => (await loadMemories()).map(({ body }) => body)
    await saveOrMergeMemory({ ...now, source: 'chat' })
    // Since the reply left something out, the old text is kept whole below the new one, under a
    // heading with a date. The newer statement stands first, so a reader can tell which one holds.
    expect(await memories()).toEqual([
      expect.stringMatching(new RegExp(`^${now.body}\n\nEarlier \\([\\d-]+\\):\n${before}$`)),
    ])
    // The description has to show that the memory also holds something earlier. A dot matches no
    // line break, so this also proves that both parts stand on one line.
    expect(readMemory(old.name)?.description).toMatch(
      /^(?:Home visits are €85|Gym on Wednesdays|Tom is allergic).*Earlier/,
    )
    // A slightly different sentence makes the model merge once more. Its complete text then
    // replaces the makeshift one, and the part headed "Earlier" is gone.
    await saveOrMergeMemory({ ...now, body: `${now.body} Yes.`, source: 'chat' })
    expect(await memories()).toEqual([right])
  },
)

test('what the user has said never stands in one memory with an instruction, or with what others have said', async () => {
  const prices = { name: 'prices', description: 'Prices', body: 'Massage €60, home visits €95, taping €20.' }
  const now = { name: 'home-visits', description: '', body: 'Home visits are €85.' }
  // The texts are those of a case above in which they end up in one memory. Here the type of the
  // stored memory, or its source in a meeting, keeps them apart.
  for (const marks of [{ type: 'instruction', source: 'you' }, { source: 'meeting: Prices' }]) {
    await store({ ...prices, ...marks }, now, 0.9)
    answer(IN_HOUSE, update(now.body, prices.name))
    expect(await saveOrMergeMemory({ ...now, source: 'chat' })).toMatchObject({ action: 'add' })
    expect((await loadMemories()).map(({ body }) => body).sort()).toEqual([now.body, prices.body])
    // Both names are used again in the next round, which has to start empty.
    for (const { name } of [now, prices]) await deleteMemory(name, 'gardener')
  }
})

test("the user's correction of what was said in a meeting is their own word, and decides what is outdated", async () => {
  const price = { name: 'pro-price', description: 'Pro costs €15', body: 'Pro costs €15.' }
  const now = { name: 'pro-tier', description: '', body: 'Pro stays at €14.' }
  await store({ ...price, source: 'meeting: Pricing' }, now, 0.9)
  answer(IN_HOUSE, update(now.body, price.name))
  // The statement itself only says that €14 stays. That €15 is wrong shows in the user's own
  // message, so the model has to see that message too.
  await saveOrMergeMemory({ ...now, source: 'chat', by: 'chat', said: 'No, not fifteen.' })
  expect(JSON.parse(requests.at(-1)!.body).messages[1].content).toContain('No, not fifteen.')
  // The old price is gone without an "Earlier" part, and the source changes with the text, because
  // the meeting never said €14.
  expect(await loadMemories()).toMatchObject([
    { name: price.name, description: now.body, body: now.body, source: 'chat' },
  ])
})

test('what another meeting has corrected names that meeting', async () => {
  const [staff, pilot] = ['44', '25'].map((price) => `Globex pays ${price} a seat.`)
  const price = { name: 'globex-price', description: 'Globex', body: staff! }
  const now = { name: 'globex-seats', description: pilot!, body: pilot! }
  await store({ ...price, source: 'meeting: Staff', by: 'meeting' }, now, 0.9)
  answer(IN_HOUSE, update(now.body, price.name))
  // The memory must not go on naming the staff meeting for a price that was only said in the other
  // one.
  await saveOrMergeMemory({ ...now, source: 'meeting: Pilot', by: 'meeting' })
  expect(await loadMemories()).toMatchObject([{ body: now.body, source: 'meeting: Pilot' }])
})

test('what is private makes nothing else private', async () => {
  const partner = { name: 'partner', description: 'Partner', body: 'The partner is called Mara.' }
  await store(partner, MARA, 0.9)
  answer(IN_HOUSE, update(`${partner.body} ${MARA.body}`, partner.name))
  // The first round saves the private fact under a name of its own, the second under the name of
  // the existing memory with leave to replace it. Neither may mix the two, or the harmless memory
  // would become sensitive or the private fact would lose its mark.
  for (const name of [MARA.name, partner.name]) {
    // The first round has already stored the text of MARA, so the second needs another one to be
    // added at all.
    const { body } = name === partner.name ? MARA_TOO : MARA
    const health = { ...MARA, name, body, sensitive: true, by: 'user', replacesNamesake: true } as const
    const saved = await saveOrMergeMemory(health)
    expect(saved).toMatchObject({ action: 'add', body, sensitive: true })
    expect(readMemory(partner.name)).toMatchObject(partner)
  }
})

test('without a model, a memory replaces another one when it says everything the other says', async () => {
  // The new description repeats the words of the old one, so nothing that MARA says is missing
  // from the new memory, in its description or its body.
  const more = { ...MARA, name: 'nuts-and-sesame', description: 'Nut allergy, sesame too', body: BOTH }
  await store(MARA, more, 0.95)
  expect(await saveOrMergeMemory({ ...more, by: 'usage', decide: false })).toMatchObject({
    action: 'update',
    name: 'mara-nuts',
    body: BOTH,
  })
  // The decision was made from the words alone, without a request to the model.
  expect(requests.filter(({ route }) => route === IN_HOUSE)).toEqual([])
})

// If only Latin and East Asian words counted, both texts would seem to say nothing, and one could
// pass for a copy of the other despite their different content.
test('texts in Cyrillic are compared by their words too', async () => {
  const [mara, tom] = ['У Мары аллергия на орехи', 'Том живёт в Берлине'].map((body, at) => ({
    name: `note-${at}`,
    description: body,
    body,
  }))
  await store(mara!, tom!, 0.95)
  expect((await saveOrMergeMemory({ ...tom!, decide: false })).action).toBe('add')
})

test.each([
  ['a preference of the user', { ...MARA, type: 'preference' }],
  ['a rule for summaries', { ...MARA, name: 'summary-style-nuts' }],
  ['what the user has said', { ...MARA, source: 'you' }],
])('a meeting never changes %s', async (_, memory) => {
  await store(memory, MARA_TOO, 0.95)
  // The model asks for the change by the right name and with a proper text, so only the origin of
  // the candidate can prevent it.
  answer(IN_HOUSE, update(BOTH, memory.name))
  const said = { ...MARA_TOO, source: 'meeting: Lunch', by: 'meeting' } as const
  expect((await saveOrMergeMemory(said)).action).toBe('add')
  expect(readMemory(memory.name)?.body).toBe(MARA.body)
})

test.each(['summary-style-nuts', 'contacts-from-chat', 'agent-skills'])(
  'nothing but its own module writes the memory "%s"',
  async (name) => {
    answer(IN_HOUSE, update(BOTH, name))
    await store({ ...MARA, name }, MARA_TOO, 0.95)
    // Even the user's request to replace the memory of this name is turned into a separate one,
    // with "noted-" before the name.
    for (const by of ['user', 'chat'] as const)
      await saveOrMergeMemory({ ...MARA_TOO, name, by, replacesNamesake: true })
    // There are exactly two memories: the second round says the same as the first and must not add
    // a third.
    expect((await loadMemories()).map((memory) => [memory.name, memory.body]).sort()).toEqual(
      [
        [name, MARA.body],
        [`noted-${name}`, MARA_TOO.body],
      ].sort(),
    )
  },
)

test('something that only the list of contacts says is still saved, since that list changes all the time', async () => {
  const contacts = { ...MARA, name: 'contacts-from-chat' }
  await store(contacts, MARA, 0.95)
  // Elsewhere, equal words and this verdict would mean that nothing is saved. Here the fact would
  // be lost as soon as the list drops it.
  answer(IN_HOUSE, saying({ action: 'noop', name: contacts.name }))
  expect(await saveOrMergeMemory({ ...MARA, by: 'chat' })).toMatchObject({ action: 'add', name: MARA.name })
})

test('a memory with the same name is only corrected when the caller asks for that, and keeps the rest', async () => {
  await saveMemory(MARA)
  const moved = { ...MARA, body: 'Mara is allergic to eggs.' }
  // Without a model and without leave to replace, the new text is stored beside the old one, which
  // keeps its name and words.
  expect(await saveOrMergeMemory({ ...moved, decide: false })).toMatchObject({ action: 'add' })
  expect(readMemory(MARA.name)?.body).toBe(MARA.body)
  answer(IN_HOUSE, update(BOTH))
  // Here the model finds that both belong together, so the memory of that name is updated without
  // replacesNamesake.
  expect(await saveOrMergeMemory({ ...MARA_TOO, name: MARA.name })).toMatchObject({
    action: 'update',
    body: BOTH,
  })
  answer(IN_HOUSE, { status: 503 })
  // The model fails, but the caller has asked for the replacement, so the new text is stored as it
  // is.
  const corrected = { ...MARA, body: 'Mara is allergic to eggs and sesame.', replacesNamesake: true }
  expect(await saveOrMergeMemory(corrected)).toMatchObject({ action: 'update', body: corrected.body })
  // No memory says this of Tom yet, but a matter of health that comes from a meeting is not saved.
  // The count below therefore stays at two.
  expect(await saveOrMergeMemory({ ...TOM, topic: 'health', by: 'meeting' })).toMatchObject({
    action: 'noop',
  })
  expect(await loadMemories()).toHaveLength(2)
})

test('what the user wants remembered of somebody is added to what is known of them', async () => {
  const teacher = {
    name: 'chen-min',
    description: '小芬的钢琴老师',
    body: '陈敏老师教小芬钢琴，电话138 0000。',
  }
  const contact = { ...teacher, description: '微信', body: '陈老师的微信是 chenmin_piano。' }
  const both = teacher.body + contact.body
  await saveMemory({ ...teacher, source: 'chat' })
  const remember = () => saveOrMergeMemory({ ...contact, source: 'chat', by: 'user', replacesNamesake: true })
  answer(IN_HOUSE, { status: 503 })
  // Without a model, the new statement comes first and the old one last, so the phone number
  // survives beside the new contact.
  const { body } = await remember()
  expect(body.startsWith(contact.body) && body.endsWith(teacher.body)).toBe(true)
  answer(IN_HOUSE, update(both, teacher.name))
  await remember()
  // The model's text has the two statements in the opposite order, which shows that it has
  // replaced the makeshift text of the first attempt.
  expect(await loadMemories()).toMatchObject([{ name: teacher.name, body: both }])
})
