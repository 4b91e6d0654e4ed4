/*
 * Checks renaming a speaker by the files that it leaves: a test stores a meeting and people's
 * pages, renames, and reads the summary, names, spellings and pages back. How far a new name
 * reaches depends on whether both names mean one person, so the setups differ in what is known
 * about the two. Later tests rename several times in a row, since a change is recorded and going
 * back to the old name undoes it.
 */
import { existsSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { displaySpeaker } from '../../shared/meetings/display-speaker.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { vocabularyItems } from '../knowledge/vocabulary.ts'
import { folderForId } from './meeting-folders.ts'
import { renameSince, renameSpeaker } from './rename-speaker.ts'
import { applySpeakerNames } from './speakers/speaker-names.ts'

useFreshHome()
// One test moves the clock, and the tests after it must not run at that time.
afterEach(() => void vi.useRealTimers())

const ID = '2026-09-16/14-04-16_sync'
const inMeeting = (name: string) => `data/note-taking/${ID}/${name}`
const person = (slug: string) => `wiki/default/wiki/people/${slug}.md`
const ALIASES = 'data/speaker-aliases.json'

const isThere = (path: string) => existsSync(dataPath(path))
const readObject = (path: string) => JSON.parse(readData(path))

function addMeeting(summary: Record<string, unknown> = {}): void {
  storeMeeting(ID, { wiki: 'work' }, { 'finalize.json': { source: 'deepseek', ...summary } })
}

const said = (channel: string, speaker?: string) => ({ channel, speaker, text: 'Hi' })
const speakersOf = (segments: { speaker?: string }[]) => segments.map(({ speaker }) => speaker)

// Follows one rename through all that it touches. The spaces around the new name are cut off, and
// "Martari" stays, since it merely begins like the old name.
test('a corrected spelling is used everywhere', async () => {
  addMeeting({
    summary: 'Marta sends it.\nMartari waits.',
    actionItems: ['Ask Marta [@00:02]'],
    waitingOn: ['Marta: the quote'],
    handoff: { next: 'Marta' },
  })
  writeData('wiki/work/raw/meetings/14-04-16_sync.md', '# Sync\n')
  writeData(person('marta'), '---\ntags: [person]\n---\n\n# Marta\n\nMeetings with Marta:\n\n- Sync\n')

  expect(await renameSpeaker(ID, 'Marta', ' Martha ')).toEqual({
    isOnlyInTranscript: false,
    isInSummary: true,
    isEverywhere: true,
  })
  // `handoff` still says Marta, since names are replaced in a fixed list of fields, and it isn't
  // among them.
  expect(readObject(inMeeting('finalize.json'))).toEqual({
    source: 'deepseek',
    summary: 'Martha sends it.\nMartari waits.',
    actionItems: ['Ask Martha [@00:02]'],
    waitingOn: ['Martha: the quote'],
    handoff: { next: 'Marta' },
    renamedAt: expect.any(String),
  })
  expect(readData('wiki/work/raw/meetings/14-04-16_sync.md')).toContain('- Ask Martha\n')
  expect(readObject(inMeeting('speaker-names.json'))).toEqual({ Marta: 'Martha' })
  expect(readObject(ALIASES)).toEqual({ marta: 'Martha' })
  expect(vocabularyItems()).toMatchObject([{ term: 'Martha', manual: true }])
  expect(isThere(person('marta'))).toBe(false)
  expect(readData(person('martha'))).toBe(
    '---\ntags: [person]\naliases: [Marta]\n---\n\n# Martha\n\nMeetings with Martha:\n\n- Sync\n',
  )

  // This meeting has no names of its own, so the stored spelling alone corrects it, whatever the
  // capitals. `constructor` is a label that a plain lookup would find on an object's prototype; it
  // must get no name.
  const elsewhere = [said('MARTA'), said('system', 'Marta'), said('mic'), said('constructor')]
  expect(speakersOf(applySpeakerNames(folderForId('another'), elsewhere))).toEqual([
    'Martha',
    'Martha',
    undefined,
    undefined,
  ])
  // After a second correction, `marta` must lead straight to Martta, not to the Martha that has
  // turned out wrong, and Martha leaves the vocabulary.
  await renameSpeaker(ID, 'Martha', 'Martta')
  expect(readObject(ALIASES)).toEqual({ marta: 'Martta', martha: 'Martta' })
  expect(vocabularyItems().map(({ term }) => term)).toEqual(['Martta'])
})

test('a name for a label such as "Others" is used in this meeting only', async () => {
  addMeeting({ summary: 'Others agreed.' })
  // The 80 characters are cut to 60, which is why the next call asks for 60. A label isn't a name,
  // so "Others" in the summary is left alone.
  expect(await renameSpeaker(ID, 'Others', 'x'.repeat(80))).toEqual({
    isOnlyInTranscript: true,
    isInSummary: false,
    isEverywhere: false,
  })
  await renameSpeaker(ID, 'x'.repeat(60), 'Ann')
  await renameSpeaker(ID, 'Room', 'Bo')
  const segments = [said('system'), said('mic'), said('Room'), said('system', 'Cara'), said('Room')]
  expect(speakersOf(applySpeakerNames(folderForId(ID), segments))).toEqual([
    'Ann',
    undefined,
    'Bo',
    'Cara',
    'Bo',
  ])
  expect(isThere(ALIASES)).toBe(false)
})

// "You" is a label, so no text is touched. Otherwise the summary would begin with "You asks".
test('when the user says that a speaker is themselves, the summary and the vocabulary don’t change', async () => {
  addMeeting({ summary: 'Lee asks Tom Lee.' })
  await renameSpeaker(ID, 'Lee', 'You')
  expect(readObject(inMeeting('finalize.json')).summary).toBe('Lee asks Tom Lee.')
  expect(speakersOf(applySpeakerNames(folderForId(ID), [said('Lee')]))).toEqual(['You'])
  expect([isThere(ALIASES), vocabularyItems()]).toEqual([false, []])
})

test('the name of another person replaces the old one in the summary of this meeting only', async () => {
  addMeeting({ summary: 'Oliver pays.' })
  writeData(person('oliver'), '# Oliver\n')
  expect(await renameSpeaker(ID, 'Oliver', 'Sandra')).toEqual({
    isOnlyInTranscript: false,
    isInSummary: true,
    isEverywhere: false,
  })
  expect(readObject(inMeeting('finalize.json')).summary).toBe('Sandra pays.')
  expect([isThere(ALIASES), isThere(person('oliver')), isThere(person('sandra'))]).toEqual([
    false,
    true,
    false,
  ])
})

test('two pages of the same person become one', async () => {
  addMeeting()
  // Joining has to take over the tags, add Jon to a list that has a quoted entry and a trailing
  // comma, change the name in his text, and put the dated line under a `Log` heading.
  writeData(person('jon'), '---\ntags: [person]\n---\n\n# Jon\n\nJon likes tea.\n\n- 2026-09-16 — Sync\n')
  writeData(person('john'), "---\naliases: ['Johnny', ]\n---\n\n# John\n\nPays.\n\n")
  await renameSpeaker(ID, 'Jon', 'John')
  expect(isThere(person('jon'))).toBe(false)
  expect(readData(person('john'))).toBe(
    "---\naliases: ['Johnny', Jon, ]\ntags: [person]\n---\n\n# John\n\nPays.\n\nJohn likes tea.\n\n## Log\n\n- 2026-09-16 — Sync\n",
  )
  await renameSpeaker(ID, 'Jo-hn', 'John')
  expect(readData(person('john'))).toContain('Jon, Jo-hn, ]')
})

test('renaming a speaker doesn’t bring back a deleted meeting', async () => {
  await expect(renameSpeaker(ID, 'Ann', 'Anna')).rejects.toThrow('Meeting not found')
  await expect(renameSpeaker('../x', 'Ann', 'Anna')).rejects.toThrow('unsafe session id rejected: ../x')
  expect(isThere(inMeeting(''))).toBe(false)
})

// Chinese is written without spaces, so 王明 also occurs at the start of 王明华 and 王明明. Knowing the
// longer names is what keeps them whole.
test.each([
  [
    'Tom',
    'Bob',
    'Tom asks Tom Lee and Tom Chen; Major Tom waits.',
    'Bob asks Tom Lee and Tom Chen; Major Tom waits.',
  ],
  ['王明', '李雷', '王明问王明华，王明明不在。', '李雷问王明华，王明明不在。'],
])('when %s becomes %s, people with a longer name keep it', async (from, to, summary, expected) => {
  // The longer names come from different places: the participants, a transcript heading, the
  // invitation and, below, a person's page. If the headings weren't searched, "Tom Chen" would
  // become "Bob Chen".
  storeMeeting(
    ID,
    { participants: ['Tom Lee', '王明华'] },
    {
      'finalize.json': { summary },
      'transcript.md': '## Tom Chen  _(00:01 – 00:04)_\n\nHi\n',
      'invite.json': { invitees: [{ name: 'Major Tom' }] },
    },
  )
  writeData(person('王明明'), '---\ntags: [person]\n---\n\n# 王明明\n')
  await renameSpeaker(ID, from, to)
  expect(readObject(inMeeting('finalize.json')).summary).toBe(expected)
})

test('two people with similar names stay two when both are known', async () => {
  const johns = [{ name: 'Jon' }, { name: 'John' }]
  const participants = ['Jon', 'Tim Berger', 'Tom Alt']
  storeMeeting(ID, { participants }, { 'invite.json': { invitees: johns } })
  // Jon and John are both invited, Tim and Tom are first names of two participants, and the two
  // Chinese names have pages. Jon and Tim have pages too, so that the loop can check that they
  // stay.
  for (const slug of ['jon', 'john', 'tim', '王小明', '王小华']) writeData(person(slug), `# ${slug}\n`)
  for (const [from, to] of [
    ['Jon', 'John'],
    ['Tim', 'Tom'],
    ['王小明', '王小华'],
  ] as const) {
    expect(await renameSpeaker(ID, from, to)).toMatchObject({ isEverywhere: false })
    expect(isThere(person(from.toLowerCase()))).toBe(true)
  }
  expect(isThere(ALIASES)).toBe(false)

  // Sara and Sarah were never at the same meeting, and their names are nearly the same.
  const log = '- 2026-09-01 — Kickoff\n- 2026-09-08 — Review\n'
  // Both pages list two meetings, so neither name looks like one that was misheard once. Hele's
  // page, further down, lists one and is joined.
  for (const name of ['Sara', 'Sarah']) writeData(person(name.toLowerCase()), `# ${name}\n\n${log}`)
  expect(await renameSpeaker(ID, 'Sara', 'Sarah')).toMatchObject({ isEverywhere: false })
  expect(readData(person('sara'))).toBe(`# Sara\n\n${log}`)

  // This is one guest, whose name is now complete.
  storeMeeting(ID, { participants: ['Ann Lee Smith'] }, {})
  expect(await renameSpeaker(ID, 'Ann Lee', 'Ann Lee Smith')).toMatchObject({ isEverywhere: true })

  // Nobody is known by the first name, which is spelt like the second.
  expect(await renameSpeaker(ID, '王晓明', '王小明')).toMatchObject({ isEverywhere: true })
})

test('the pages of people are found after the user has moved or renamed them', async () => {
  // The list of people is kept for a minute, so the test begins after that.
  vi.setSystemTime(Date.now() + 120_000)
  addMeeting()
  const log = '- 2026-09-01 — Kickoff\n- 2026-09-08 — Review\n'
  // This page is in another wiki than Sarah's. If it weren't found, Sara would seem unknown and be
  // taken for a misspelt Sarah.
  writeData('wiki/work/wiki/people/sara.md', `# Sara\n\n${log}`)
  writeData(person('sarah'), `# Sarah\n\n${log}`)
  // The file is still called `marta`, but its heading is already Martha. The page must be found by
  // its heading, or a second one would be made.
  writeData(person('marta'), `# Martha\n\n${log}`)
  expect(await renameSpeaker(ID, 'Sara', 'Sarah')).toMatchObject({ isEverywhere: false })
  expect(await renameSpeaker(ID, 'Marta', 'Martha')).toMatchObject({ isEverywhere: true })
  expect(readData(person('marta'))).toBe(`---\naliases: [Marta]\n---\n\n# Martha\n\n${log}`)
  expect(isThere(person('martha'))).toBe(false)
})

test('a name from only one meeting is joined with the similar name of somebody the user knows', async () => {
  addMeeting()
  // This line is in both logs. After the join it must be there once, with the name corrected.
  const sync = '- 2026-09-16 — Sync: Hele pays\n'
  writeData(person('helen'), `# Helen\n\n- 2026-09-01 — Kickoff\n- 2026-09-08 — Review\n${sync}`)
  // The name inside `[[Hele 1:1]]` belongs to the target of a link. It stays, since the page it
  // points to isn't renamed.
  const current = '## Current\n\n- Hele pays [[Hele 1:1]]\n- Sails [[Sync]]'
  writeData(person('hele'), `# Hele\n\n${current}\n\n## Log\n\n${sync}`)
  expect(await renameSpeaker(ID, 'Hele', 'Helen')).toMatchObject({ isEverywhere: true })
  expect(isThere(person('hele'))).toBe(false)
  const log = '- 2026-09-01 — Kickoff\n- 2026-09-08 — Review\n- 2026-09-16 — Sync: Helen pays\n'
  expect(readData(person('helen'))).toBe(
    `---\naliases: [Hele]\n---\n\n# Helen\n\n## Current\n\n- Helen pays [[Hele 1:1]]\n- Sails [[Sync]]\n\n## Log\n\n${log}`,
  )
})

/**
 * The labels in the transcript, in order. `system` is shown as Others.
 */
const SPEECH = ['Tomas', 'Priya Nair', 'Sara', 'system']
/**
 * Both Tomas and Priya Nair occur here. Once Tomas is called Priya Nair, the words no longer tell
 * whom a sentence means, so the old text has to come from the recorded lines.
 */
const TOLD = {
  summary: 'Tomas pays Priya Nair.\nPriya Nair thanks Tomas.\nSara waits.',
  actionItems: ['Tomas: call Ben [@00:02]', 'Priya Nair: call Ben'],
}
type Names = [from: string, to: string]

// A row holds the renames, the names shown at the end, and the expected texts. Where Bob comes
// last, two speakers are called Priya Nair for a while: Bob must go to the renamed one, so Tomas
// becomes Bob and the other keeps her name. In the last row, Tomas and Sara swap by way of a third
// name, which frees "Tomas" before Sara takes it.
test.each<[string, Names[], string[], Partial<typeof TOLD>]>([
  [
    'to the name of somebody else and back',
    [
      ['Tomas', 'Priya Nair'],
      ['Priya Nair', 'Tomas'],
    ],
    SPEECH,
    TOLD,
  ],
  [
    'to a like name and back',
    [
      ['Sara', 'Sarah'],
      ['Sarah', 'Sara'],
    ],
    SPEECH,
    TOLD,
  ],
  [
    'a label to a name and back',
    [
      ['Others', 'Tomas'],
      ['Tomas', 'Others'],
    ],
    SPEECH,
    TOLD,
  ],
  [
    'twice, and back twice',
    [
      ['Tomas', 'Priya Nair'],
      ['Priya Nair', 'Bob'],
      ['Bob', 'Priya Nair'],
      ['Priya Nair', 'Tomas'],
    ],
    SPEECH,
    TOLD,
  ],
  [
    'to the name of somebody else, then to the right one',
    [
      ['Tomas', 'Priya Nair'],
      ['Priya Nair', 'Bob'],
    ],
    ['Bob', 'Priya Nair', 'Sara', 'system'],
    {
      summary: 'Bob pays Priya Nair.\nPriya Nair thanks Bob.\nSara waits.',
      actionItems: ['Bob: call Ben [@00:02]', 'Priya Nair: call Ben'],
    },
  ],
  [
    'two the other way round',
    [
      ['Tomas', 'X. Y.'],
      ['Sara', 'Tomas'],
      ['X. Y.', 'Sara'],
    ],
    ['Sara', 'Priya Nair', 'Tomas', 'system'],
    { summary: 'Sara pays Priya Nair.\nPriya Nair thanks Sara.\nTomas waits.' },
  ],
])('a speaker is renamed %s', async (_, renames, speakers, texts) => {
  const block = SPEECH.map((name) => `## ${name}  _(00:01 – 00:04)_\n\nHi\n`).join('\n')
  storeMeeting(ID, { wiki: 'work' }, { 'finalize.json': TOLD, 'transcript.md': block })
  const [start, end] = ['start', 'end'].map((side) => `<!-- ombrel:meeting-summary:${side} -->`)
  writeData('wiki/work/raw/meetings/14-04-16_sync.md', `# Sync\n\n${start}\n${TOLD.summary}\n${end}\n`)
  const pages = { sara: '# Sara\n\nSails.\n', sarah: '# Sarah\n\nRows.\n' }
  for (const [slug, page] of Object.entries(pages)) writeData(person(slug), page)

  for (const [from, to] of renames) await renameSpeaker(ID, from, to)
  const segments = SPEECH.map((name) => said(name))
  expect(applySpeakerNames(folderForId(ID), segments).map(displaySpeaker)).toEqual(
    speakers.map((name) => (name === 'system' ? 'Others' : name)),
  )
  const { summary, actionItems } = readObject(inMeeting('finalize.json'))
  expect({ summary, actionItems }).toMatchObject(texts)
  expect(readData('wiki/work/raw/meetings/14-04-16_sync.md')).toContain(summary)
  // Nothing remains on the pages of people or in the spellings for other meetings.
  for (const [slug, page] of Object.entries(pages)) expect(readData(person(slug))).toBe(page)
  // Taking a change back may leave the file without entries, which is as good as no file.
  expect(isThere(ALIASES) ? readObject(ALIASES) : {}).toEqual({})
})

test('text that was written after a wrong name was given stays when the name is taken back', async () => {
  const block = SPEECH.map((name) => `## ${name}  _(00:01 – 00:04)_\n\nHi\n`).join('\n')
  storeMeeting(ID, {}, { 'finalize.json': TOLD, 'transcript.md': block })
  writeData(person('sara'), '# Sara\n\nSails.\n')
  await renameSpeaker(ID, 'Sara', 'Sarah')
  // Sarah had no page of her own, so Sara's has moved there and now gets a line under the wrong
  // name.
  writeData(person('sarah'), `${readData(person('sarah'))}\nSings.\n`)
  const stored = readObject(inMeeting('finalize.json'))
  writeData(
    inMeeting('finalize.json'),
    JSON.stringify({ ...stored, summary: `${stored.summary}\nSarah left.` }),
  )
  await renameSpeaker(ID, 'Sarah', 'Sara')
  // Nobody else is called Sarah, so the added sentence must mean Sara and is renamed along with
  // the old text.
  expect(readObject(inMeeting('finalize.json')).summary).toBe(`${TOLD.summary}\nSara left.`)
  expect(readData(person('sara'))).toBe('# Sara\n\nSails.\n\nSings.\n')
  expect(isThere(person('sarah'))).toBe(false)

  // In a summary that was written while two people had the same name, they can't be told apart. It stays until there is
  // a newer one.
  await renameSpeaker(ID, 'Tomas', 'Priya Nair')
  writeData(inMeeting('finalize.json'), JSON.stringify({ summary: 'Priya Nair pays.' }))
  // The new sentence matches no recorded line and could mean either speaker, so nothing is
  // replaced and the result says that the change is in the transcript alone.
  expect(await renameSpeaker(ID, 'Priya Nair', 'Tomas')).toMatchObject({ isOnlyInTranscript: true })
  expect(readObject(inMeeting('finalize.json')).summary).toBe('Priya Nair pays.')
})

test('a speaker who is shown with a corrected spelling can get another name', async () => {
  addMeeting()
  await renameSpeaker(ID, 'Marta', 'Martha')
  // This meeting takes Martha from the stored spellings, while its label is still Marta. The
  // rename has to find the label behind the shown name, and Bob must then win over the spelling.
  storeMeeting('2026-09-17/10-00-00_next', {}, {})
  await renameSpeaker('2026-09-17/10-00-00_next', 'Martha', 'Bob')
  expect(speakersOf(applySpeakerNames(folderForId('2026-09-17/10-00-00_next'), [said('Marta')]))).toEqual([
    'Bob',
  ])
})

test('when two speakers swap names while the summary is being written, it has the right names', () => {
  addMeeting()
  // The empty object below means that nobody had been renamed when the summary was begun.
  // Replacing the names one after the other would give "Ann asks, Ann answers": Ann becomes Ben,
  // then both Bens become Ann.
  writeData(inMeeting('speaker-names.json'), JSON.stringify({ Ann: 'Ben', Ben: 'Ann' }))
  expect(renameSince(ID, {}, { summary: 'Ann asks, Ben answers.' })).toEqual({
    summary: 'Ben asks, Ann answers.',
  })
})
