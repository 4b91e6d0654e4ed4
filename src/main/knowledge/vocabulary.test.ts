/*
 * Checks which terms are accepted, when they become trusted, and how they are removed, restored
 * and pruned. Terms go in through `record` or the functions under test, and the result is read
 * with `vocabularyItems`. Order and pruning depend on when a term was last seen, so the clock is
 * faked and moves only when `record` is called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import {
  addVocabularyTerm,
  recordMeetingVocabulary,
  removeVocabularyTerm,
  restoreVocabularyTerm,
  usableVocabTerm,
  vocabularyItems,
} from './vocabulary.ts'

useFreshHome()
beforeEach(() => vi.useFakeTimers({ now: new Date('2026-10-01T10:00:00Z') }))
afterEach(() => vi.useRealTimers())

const terms = () => vocabularyItems().map(({ term }) => term)
const trusted = (names?: string[]) =>
  vocabularyItems(names).flatMap(({ term, trusted }) => (trusted ? term : []))

/**
 * The transcript is made of the terms themselves, so none is refused as unsaid. The second that
 * passes first gives each meeting a later `lastSeen` than the one before.
 */
function record(meetingId: string, ...said: string[]): string[] {
  vi.advanceTimersByTime(1000)
  return recordMeetingVocabulary(
    meetingId,
    said.map((term) => ({ term })),
    said.join(' '),
  )
}

test('names and technical terms are accepted, everyday words, numbers and sentences are not', () => {
  const usable = ['Ann Lee', '星火组', 'OKR', 'Figma', 'Atlas 项目', 'kubectl', 'C++']
  // The last two are too long: seven words where four are allowed, and 16 characters where a term
  // with Chinese ones may have 12.
  const useless = [
    '会议',
    '明天',
    'Today',
    '2026-09-10',
    '50%',
    'https://a.b',
    'ann@lee.example',
    'x',
    'the thing that we talked about yesterday',
    '我们昨天在会上讨论的那个新的定价',
  ]
  expect(usable.map(usableVocabTerm)).toEqual(usable)
  expect(useless.map(usableVocabTerm)).toEqual(useless.map(() => null))
  expect(usableVocabTerm('  Ann \n Lee ')).toBe('Ann Lee')
})

test('terms from a meeting are only recorded if the transcript has them', () => {
  // "Grafana" counts through its misheard words, "ATLAS" has the same key as "atlas", and
  // "constructor" would seem to be known already if the terms were kept in an ordinary object.
  const candidates = [
    { term: 'Grafana', seen: 'graf anna' },
    { term: 'Kibana', seen: 'kiwi banana' },
    { term: 'atlas' },
    { term: 'ATLAS' },
    { term: 'constructor' },
    { seen: 'graf' },
  ]
  const transcript = 'We looked at Graf Anna, and the Atlas constructor.'
  expect(recordMeetingVocabulary('m1', candidates, transcript)).toEqual(['Grafana', 'atlas', 'constructor'])
  expect(recordMeetingVocabulary('m1', [{ term: 'Kibana' }], transcript)).toEqual([])
  expect(vocabularyItems()).toContainEqual({
    term: 'constructor',
    meetings: 1,
    lastSeen: '2026-10-01T10:00:00.000Z',
    trusted: false,
  })
  expect(record('m2', ...Array.from({ length: 50 }, (_, at) => `term${at}x`))).toHaveLength(40)
})

test('a term is trusted after two meetings, or if the user added it, or if it is a known name', () => {
  record('m1', 'Atlas', 'Orion', 'Vega')
  // The same meeting counts once, so "Atlas" still has one meeting and isn't trusted yet.
  record('m1', 'Atlas')
  expect(trusted()).toEqual([])
  expect(trusted(['VEGA '])).toEqual(['Vega'])
  record('m2', 'Atlas')
  addVocabularyTerm('Orion')
  expect(trusted().sort()).toEqual(['Atlas', 'Orion'])
  expect(vocabularyItems().find(({ term }) => term === 'Orion')).toMatchObject({ meetings: 1, manual: true })
  expect(addVocabularyTerm('会议')).toBeNull()

  expect(removeVocabularyTerm(' ORION ')).toBe(true)
  expect(removeVocabularyTerm('Orion')).toBe(false)
  expect(terms()).toEqual(['Atlas', 'Vega'])
})

test('a removed term can be restored exactly, and no meeting brings it back', () => {
  record('m1', 'Vega')
  const before = vocabularyItems()
  removeVocabularyTerm('Vega')
  restoreVocabularyTerm('Vega')
  expect(vocabularyItems()).toEqual(before)

  removeVocabularyTerm('Vega', { forGood: true })
  record('m2', 'Vega')
  expect(terms()).toEqual([])
  // Adding the term by hand lifts the ban. Its earlier meeting went with the removed entry and
  // "m2" was refused, so only "m3" counts.
  addVocabularyTerm('Vega')
  record('m3', 'Vega')
  expect(vocabularyItems()).toMatchObject([{ term: 'Vega', meetings: 1 }])
})

test('a spelling with capitals replaces one without, and the last 20 meetings of a term are kept', () => {
  // With 21 meetings the first one drops out. The capital from meeting 5 survives the later
  // lower-case spellings.
  for (let meeting = 0; meeting < 21; meeting++) record(`m${meeting}`, meeting === 5 ? 'Figma' : 'figma')
  expect(vocabularyItems()).toMatchObject([{ term: 'Figma', meetings: 20 }])
})

test('when there are too many terms, the oldest are removed, but never those that the user added', () => {
  addVocabularyTerm('By Hand')
  record('m0', 'Oldest')
  // This makes 402 terms, two over the limit. "By Hand" is exempt, so "Oldest" goes, and then
  // "t1x0", the first of the 40 that share the next oldest time.
  for (let meeting = 1; meeting <= 10; meeting++) {
    record(`m${meeting}`, ...Array.from({ length: 40 }, (_, at) => `t${meeting}x${at}`))
  }
  expect(terms()).toHaveLength(400)
  expect(terms()).toContain('By Hand')
  expect(terms()).not.toContain('Oldest')
  expect(terms()).not.toContain('t1x0')
  expect(terms()).toContain('t1x1')
})
