import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { folderForId } from './meeting-folders.ts'
import { isSpellingFix, replaceName } from './name-spelling.ts'
import { applyGlobalSpeakerAliases, applySpeakerNames, renameSpeaker } from './speaker-names.ts'
import { vocabularyItems } from './vocabulary.ts'

useFreshHome()

const ID = '2026-09-16/14-04-16_sync'
const inMeeting = (name: string) => dataPath('data', 'note-taking', ...ID.split('/'), name)
const person = (slug: string) => dataPath('wiki', 'default', 'wiki', 'people', `${slug}.md`)
const aliasFile = () => dataPath('data', 'speaker-aliases.json')

function write(path: string, content: unknown): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content))
}
const read = (path: string) => readFileSync(path, 'utf8')
const readObject = (path: string) => JSON.parse(read(path))

function heldMeeting(minutes: Record<string, unknown> = {}): void {
  write(inMeeting('session.json'), { title: 'Sync', wiki: 'work' })
  write(inMeeting('finalize.json'), { source: 'deepseek', ...minutes })
}

const said = (channel: string, speaker?: string) => ({ channel, speaker, text: 'Hi' })
const speakersOf = (segments: { speaker?: string }[]) => segments.map(({ speaker }) => speaker)

test('a corrected spelling holds everywhere', async () => {
  heldMeeting({
    summary: 'Marta sends it.\nMartari waits.',
    actionItems: ['Ask Marta [@00:02]'],
    waitingOn: ['Marta: the quote'],
    handoff: { next: 'Marta' },
  })
  write(dataPath('wiki', 'work', 'raw', 'meetings', '14-04-16_sync.md'), '# Sync\n')
  write(person('marta'), '---\ntags: [person]\n---\n\n# Marta\n\nMeetings with Marta:\n\n- Sync\n')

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
  expect(read(dataPath('wiki', 'work', 'raw', 'meetings', '14-04-16_sync.md'))).toContain('- Ask Martha\n')
  expect(readObject(inMeeting('speaker-names.json'))).toEqual({ Marta: 'Martha' })
  expect(readObject(aliasFile())).toEqual({ marta: 'Martha' })
  expect(vocabularyItems()).toMatchObject([{ term: 'Martha', manual: true }])
  expect(existsSync(person('marta'))).toBe(false)
  expect(read(person('martha'))).toBe(
    '---\ntags: [person]\naliases: [Marta]\n---\n\n# Martha\n\nMeetings with Martha:\n\n- Sync\n',
  )

  const elsewhere = [said('MARTA'), said('system', 'Marta'), said('mic'), said('constructor')]
  expect(speakersOf(applyGlobalSpeakerAliases(elsewhere))).toEqual(['Martha', 'Martha', undefined, undefined])
  await renameSpeaker(ID, 'Martha', 'Marthe')
  expect(readObject(aliasFile())).toEqual({ marta: 'Marthe', martha: 'Marthe' })
})

test('naming a label stays within the meeting', async () => {
  heldMeeting({ summary: 'Others agreed.' })
  expect(await renameSpeaker(ID, 'Others', 'x'.repeat(80))).toEqual({
    generic: true,
    summaryRewritten: false,
    global: false,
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
  expect(existsSync(aliasFile())).toBe(false)
})

test('another person takes over in the minutes of this meeting only', async () => {
  heldMeeting({ summary: 'Oliver pays.' })
  write(person('oliver'), '# Oliver\n')
  expect(await renameSpeaker(ID, 'Oliver', 'Sandra')).toEqual({
    generic: false,
    summaryRewritten: true,
    global: false,
  })
  expect(readObject(inMeeting('finalize.json')).summary).toBe('Sandra pays.')
  expect([existsSync(aliasFile()), existsSync(person('oliver')), existsSync(person('sandra'))]).toEqual([
    false,
    true,
    false,
  ])
})

test('two pages of one person become one', async () => {
  heldMeeting()
  write(person('jon'), '---\ntags: [person]\n---\n\n# Jon\n\nJon likes tea.\n')
  write(person('john'), "---\naliases: ['Johnny', ]\n---\n\n# John\n\nPays.\n\n")
  await renameSpeaker(ID, 'Jon', 'John')
  expect(existsSync(person('jon'))).toBe(false)
  expect(read(person('john'))).toBe(
    '---\naliases: [Johnny, Jon]\n---\n\n# John\n\nPays.\n\nJohn likes tea.\n',
  )
  await renameSpeaker(ID, 'Jo-hn', 'John')
  expect(read(person('john'))).toContain('aliases: [Johnny, Jon, Jo-hn]')
})

test('a meeting that is gone does not come back', async () => {
  await expect(renameSpeaker(ID, 'Ann', 'Anna')).rejects.toThrow('Meeting not found')
  await expect(renameSpeaker('../x', 'Ann', 'Anna')).rejects.toThrow('unsafe session id rejected: ../x')
  expect(existsSync(inMeeting(''))).toBe(false)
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
  for (const [a, b, expected] of pairs) expect([a, b, isSpellingFix(a, b)]).toEqual([a, b, expected])
})

test('a name is replaced where it stands by itself, in any script', () => {
  const texts = [
    ["Ann, Ann's and Annual", 'Ann', "$&, $&'s and Annual"],
    ['Ann负责，JoAnn不去', 'Ann', '$&负责，JoAnn不去'],
    ['会上王小名说好', '王小名', '会上$&说好'],
    ['Иванов и Иван', 'Иван', 'Иванов и $&'],
  ] as const
  for (const [text, from, expected] of texts) expect(replaceName(text, from, '$&')).toBe(expected)
})

test('a name that grows or shrinks is right where it was right before', () => {
  expect(replaceName('Ann asks Ann Lee.', 'Ann', 'Ann Lee')).toBe('Ann Lee asks Ann Lee.')
  expect(replaceName('Ann asks Ann Lee.', 'Ann Lee', 'Ann')).toBe('Ann asks Ann.')
  expect(replaceName('小明问王小明', '小明', '王小明')).toBe('王小明问王小明')
})
