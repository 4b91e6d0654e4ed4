/*
 * Checks what renaming a speaker changes, and how far the change reaches. `renameSpeaker` is run
 * on a stored meeting, and the files are then read back: the minutes, the meeting's own names, the
 * aliases shared by all meetings, and the pages of people. The last tests call the two helpers
 * underneath directly, which tell a new spelling from another person and replace a name in a text.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { vocabularyItems } from '../knowledge/vocabulary.ts'
import { folderForId } from './meeting-folders.ts'
import { isSpellingFix, replaceName } from './name-spelling.ts'
import { applyGlobalSpeakerAliases, applySpeakerNames, renameSpeaker } from './speaker-names.ts'

useFreshHome()

const ID = '2026-09-16/14-04-16_sync'
const inMeeting = (name: string) => `data/note-taking/${ID}/${name}`
/**
 * Pages of people are in the default wiki, although the meeting itself belongs to `work`.
 */
const person = (slug: string) => `wiki/default/wiki/people/${slug}.md`
const ALIASES = 'data/speaker-aliases.json'

const isThere = (path: string) => existsSync(dataPath(path))
const readObject = (path: string) => JSON.parse(readData(path))

function heldMeeting(minutes: Record<string, unknown> = {}): void {
  storeMeeting(ID, { wiki: 'work' }, { 'finalize.json': { source: 'deepseek', ...minutes } })
}

const said = (channel: string, speaker?: string) => ({ channel, speaker, text: 'Hi' })
const speakersOf = (segments: { speaker?: string }[]) => segments.map(({ speaker }) => speaker)

test('a corrected spelling holds everywhere', async () => {
  // `Martari` only begins with the old name and must stay. `handoff` keeps `Marta` too, since a
  // rename does not reach into that field.
  heldMeeting({
    summary: 'Marta sends it.\nMartari waits.',
    actionItems: ['Ask Marta [@00:02]'],
    waitingOn: ['Marta: the quote'],
    handoff: { next: 'Marta' },
  })
  writeData('wiki/work/raw/meetings/14-04-16_sync.md', '# Sync\n')
  writeData(person('marta'), '---\ntags: [person]\n---\n\n# Marta\n\nMeetings with Marta:\n\n- Sync\n')

  expect(await renameSpeaker(ID, 'Marta', ' Martha ')).toEqual({
    generic: false,
    summaryRewritten: true,
    global: true,
  })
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
  // The shared key is in lower case, unlike the one in the meeting's own file, so `MARTA` is found
  // below as well.
  expect(readObject(ALIASES)).toEqual({ marta: 'Martha' })
  expect(vocabularyItems()).toMatchObject([{ term: 'Martha', manual: true }])
  expect(isThere(person('marta'))).toBe(false)
  expect(readData(person('martha'))).toBe(
    '---\ntags: [person]\naliases: [Marta]\n---\n\n# Martha\n\nMeetings with Martha:\n\n- Sync\n',
  )

  // A segment without a speaker is looked up by its channel. `constructor` must find nothing,
  // though a plain object inherits a property of that name.
  const elsewhere = [said('MARTA'), said('system', 'Marta'), said('mic'), said('constructor')]
  expect(speakersOf(applyGlobalSpeakerAliases(elsewhere))).toEqual(['Martha', 'Martha', undefined, undefined])
  await renameSpeaker(ID, 'Martha', 'Marthe')
  // The older alias is pointed at the newest name as well, so one lookup is enough and no chain
  // has to be followed.
  expect(readObject(ALIASES)).toEqual({ marta: 'Marthe', martha: 'Marthe' })
})

test('naming a label stays within the meeting', async () => {
  heldMeeting({ summary: 'Others agreed.' })
  expect(await renameSpeaker(ID, 'Others', 'x'.repeat(80))).toEqual({
    generic: true,
    summaryRewritten: false,
    global: false,
  })
  // The name of 80 letters was cut to 60, so the speaker is now found under the short form. `Ann`
  // then takes its place for the `system` channel, which `Others` stood for.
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

test('another person takes over in the minutes of this meeting only', async () => {
  heldMeeting({ summary: 'Oliver pays.' })
  writeData(person('oliver'), '# Oliver\n')
  expect(await renameSpeaker(ID, 'Oliver', 'Sandra')).toEqual({
    generic: false,
    summaryRewritten: true,
    global: false,
  })
  expect(readObject(inMeeting('finalize.json')).summary).toBe('Sandra pays.')
  expect([isThere(ALIASES), isThere(person('oliver')), isThere(person('sandra'))]).toEqual([
    false,
    true,
    false,
  ])
})

test('two pages of one person become one', async () => {
  heldMeeting()
  writeData(person('jon'), '---\ntags: [person]\n---\n\n# Jon\n\nJon likes tea.\n')
  // The quotes and the empty item after the comma must not survive in the merged list of aliases.
  // The page that stays keeps its own heading and gets the other's text below, with the name
  // changed there too.
  writeData(person('john'), "---\naliases: ['Johnny', ]\n---\n\n# John\n\nPays.\n\n")
  await renameSpeaker(ID, 'Jon', 'John')
  expect(isThere(person('jon'))).toBe(false)
  expect(readData(person('john'))).toBe(
    '---\naliases: [Johnny, Jon]\n---\n\n# John\n\nPays.\n\nJohn likes tea.\n',
  )
  // No page exists under this spelling, yet it is still added to the aliases of the page that
  // stays.
  await renameSpeaker(ID, 'Jo-hn', 'John')
  expect(readData(person('john'))).toContain('aliases: [Johnny, Jon, Jo-hn]')
})

test('a meeting that is gone does not come back', async () => {
  await expect(renameSpeaker(ID, 'Ann', 'Anna')).rejects.toThrow('Meeting not found')
  await expect(renameSpeaker('../x', 'Ann', 'Anna')).rejects.toThrow('unsafe session id rejected: ../x')
  // The failed rename must not have created the meeting's folder either.
  expect(isThere(inMeeting(''))).toBe(false)
})

test('spellings of one name are told from two names', () => {
  const pairs = [
    ['Marta', 'Martha', true],
    ['annlee', 'Ann Lee', true],
    ['Lena', 'Lenna', true],
    ['Ann Lee', 'Ann Lee Smith', true],
    ['王小名', '王小明', true],
    ['Peter', 'Maria', false],
    ['王明', '李华', false],
    ['Ann Lee', 'Robert Stone', false],
    ['-', 'Ann', false],
  ] as const
  // The two names are part of the compared value so that a failure shows which pair it was.
  for (const [a, b, expected] of pairs) expect([a, b, isSpellingFix(a, b)]).toEqual([a, b, expected])
})

test('a name is replaced where it stands by itself, in any script', () => {
  // The new name is `$&`, which must come out as it is. Chinese puts no spaces around a name, so
  // `Ann负责` has to match while `JoAnn不去` must not; `Иванов` shows that word ends count beyond
  // Latin letters.
  const texts = [
    ["Ann, Ann's and Annual", 'Ann', "$&, $&'s and Annual"],
    ['Ann负责，JoAnn不去', 'Ann', '$&负责，JoAnn不去'],
    ['会上王小名说好', '王小名', '会上$&说好'],
    ['Иванов и Иван', 'Иван', 'Иванов и $&'],
  ] as const
  for (const [text, from, expected] of texts) expect(replaceName(text, from, '$&')).toBe(expected)
})

test('a name that grows or shrinks is right where it was right before', () => {
  // The second `Ann` is already part of the new name; replacing it too would give `Ann Lee Lee`.
  expect(replaceName('Ann asks Ann Lee.', 'Ann', 'Ann Lee')).toBe('Ann Lee asks Ann Lee.')
  expect(replaceName('Ann asks Ann Lee.', 'Ann Lee', 'Ann')).toBe('Ann asks Ann.')
  expect(replaceName('小明问王小明', '小明', '王小明')).toBe('王小明问王小明')
})
