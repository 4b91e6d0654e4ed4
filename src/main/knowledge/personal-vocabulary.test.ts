/*
 * Checks which names and terms reach the vocabulary block of a prompt, in what order, and how long
 * a built list stays in use. The tests write pages and terms, then read the list back out of the
 * finished prompt text. Since the module caches the list for five minutes, even an empty one, what
 * a test adds after a first read shows only once the clock has moved that far.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { vocabularyPromptBlock } from './personal-vocabulary.ts'
import { addVocabularyTerm, recordMeetingVocabulary } from './vocabulary.ts'

useFreshHome()

// Each test runs an hour after the one before it, so that no cached list is left.
let now = new Date(2026, 2, 1).getTime()
beforeEach(() => {
  now += 3_600_000
  // Only `Date` is faked, so real timers still run while pages are being read.
  vi.useFakeTimers({ toFake: ['Date'], now })
})
afterEach(() => {
  vi.useRealTimers()
})

function page(path: string, title: string, tags = ''): void {
  writeData(`wiki/work/${path}`, `---\ntags: [${tags}]\n---\n\n# ${title}\n`)
}

/**
 * An empty block would give one empty string here, not an empty list.
 */
const terms = async () => (await vocabularyPromptBlock()).split('\n').at(-1)!.split(' · ')

test('lists terms from the user first, then people and projects, then the topics of pages', async () => {
  addVocabularyTerm('Harborline')
  page('wiki/pricing.md', 'Pricing Model', 'HARBORLINE, journal, Okta')
  page('wiki/people/ana-ruiz.md', 'ana ruiz', 'person, Lisbon')
  // The date has no small letters, so it passes as a topic and is dropped only by the check for
  // numbers and dates.
  page('raw/doc/x.md', 'Some document', '2026-03-01')
  for (const title of ['Untitled 3', 'The long road', 'Journal 2026', 'A'.repeat(31)]) {
    page(`wiki/${title}.md`, title)
  }
  const [first, ...others] = await terms()
  expect(first).toBe('Harborline')
  expect(others[0]).toBe('Ana Ruiz')
  expect(others.slice(1).sort()).toEqual(['Lisbon', 'Okta', 'Pricing Model'])
})

test('has room for both the user’s terms and people, and spells names as their pages do', async () => {
  addVocabularyTerm('Harborline')
  recordMeetingVocabulary('m1', [{ term: 'gtm' }, { term: 'Vega' }], 'gtm, Vega')
  page('wiki/projects/gtm.md', 'GTM')
  expect(await terms()).toEqual(['Harborline', 'GTM'])
  for (let number = 10; number < 60; number++) page(`wiki/people/ann-${number}.md`, `Ann ${number}`)
  vi.setSystemTime(now + 300_000)
  expect(await terms()).toContain('Harborline')
  // Harborline takes one place, which leaves 39 for the 51 names of pages.
  expect(await terms()).toHaveLength(40)

  for (let number = 10; number < 60; number++) addVocabularyTerm(`Term ${number}`)
  vi.setSystemTime(now + 600_000)
  const known = await terms()
  expect(known.filter((term) => term.startsWith('Term'))).toHaveLength(20)
  // The first 20 terms of the user and 20 names fill all 40 places.
  expect(known.filter((term) => term.startsWith('Ann'))).toHaveLength(20)
})

test('leaves out aliases that are only misspelt names', async () => {
  writeData('wiki/work/wiki/people/martha.md', '---\naliases: [Marta, Patty, Jon]\n---\n\n# Martha\n')
  writeData('wiki/work/wiki/people/jonn.md', '---\naliases: [Jon, John]\n---\n\n# Jonn\n')
  // John is a misspelt alias of Jonn, but stays because a page has that name. Jon has none, so it
  // goes, though Martha lists it too.
  page('wiki/people/john.md', 'John')
  recordMeetingVocabulary('m1', [{ term: 'Marta' }], 'Marta')
  expect((await terms()).sort()).toEqual(['John', 'Jonn', 'Martha', 'Patty'])
})

test('is empty without terms, and is built again after five minutes', async () => {
  expect(await vocabularyPromptBlock()).toBe('')
  for (let number = 0; number < 50; number++) page(`wiki/${number}.md`, `Topic ${number}`)
  vi.setSystemTime(now + 299_000)
  expect(await vocabularyPromptBlock()).toBe('')
  vi.setSystemTime(now + 300_000)
  expect(await terms()).toHaveLength(40)
})
