/*
 * Checks the links that are added to Markdown for mentioned entities and for citations. The tests
 * compare whole texts, so they also show that everything around a link stays as it was. Entities
 * share one made-up folder, and the expected links are built from the same paths. Where a set of
 * linked pages is passed, its entries name pages that must not be linked again.
 */
import { expect, test } from 'vitest'
import { autoLinkEntities, linkCitations } from './add-links.ts'

const entity = (name: string, ...aliases: string[]) => ({
  wiki: 'default',
  relPath: `people/${name.toLowerCase()}.md`,
  name,
  aliases,
  kind: 'person' as const,
})
/**
 * The name goes into the address as it is, so it must be in small letters and already encoded, as
 * for 李华 below.
 */
const toPage = (text: string, name: string) => `[${text}](#entity=default%2Fpeople%2F${name}.md)`

// A null means that the text must come back unchanged.
test.each([
  ['Ann met Ann.', `${toPage('Ann', 'ann')} met Ann.`],
  ['Then Ann: yes.', `Then ${toPage('Ann', 'ann')}: yes.`],
  ['昨天Ann和李华谈了', `昨天${toPage('Ann', 'ann')}和${toPage('李华', '%E6%9D%8E%E5%8D%8E')}谈了`],
  ['Ask Ann Lee, not Ann', `Ask ${toPage('Ann Lee', 'ann')}, not Ann`],
  ['`Ann` and ```\nAnn\n``` but Ann', `\`Ann\` and \`\`\`\nAnn\n\`\`\` but ${toPage('Ann', 'ann')}`],
  ['Annual Ann_2 Ann/x x/Ann [Ann] @Ann Ann-Marie Ann.com', null],
  ['[notes of Ann here](a.md) and [[what Ann said]]', null],
  ['[notes](a.md?by=Ann and', null],
  ['Read X and the Blog', null],
])('links mentions in %j', (text, linked) => {
  // "X" is shorter than the two characters a form needs, and the page of Blog is in the set. The
  // set is new for each case, since autoLinkEntities adds to it.
  const entities = [entity('Ann', 'Ann Lee'), entity('李华'), entity('X'), entity('Blog')]
  expect(autoLinkEntities(text, entities, new Set(['default/people/blog.md']))).toBe(linked ?? text)
})

// The skipped "Will" at the beginning doesn't use up the one link of the page, so the later
// mention gets it.
test('links a name, but not the everyday word that is written like it', () => {
  const text = (name: string) => `Will you come in May? ${name} knows.`
  expect(autoLinkEntities(text('Will'), [entity('Will'), entity('May')])).toBe(text(toPage('Will', 'will')))
})

// Longer forms are looked for first, and what they matched is closed to shorter ones. "Pricing" is
// therefore linked only where it stands outside the team's name.
test('puts no link inside another link', () => {
  const entities = [entity('Acme Pricing Team'), entity('Pricing')]
  const team = '[Acme Pricing Team](#entity=default%2Fpeople%2Facme%20pricing%20team.md)'
  expect(autoLinkEntities('Acme Pricing Team', entities)).toBe(team)
  expect(autoLinkEntities('Acme Pricing Team on Pricing', entities)).toBe(
    `${team} on ${toPage('Pricing', 'pricing')}`,
  )
})

// "Ann Lee" is set apart even if its page was linked before and it stays plain. Otherwise the
// "Ann" in it would take the link of the other person.
test('does not take a part of a longer name for somebody else', () => {
  const [text, people] = ['Ann Lee called. Ann Lee met Ann.', [entity('Ann'), entity('Ann Lee')]]
  const met = `called. Ann Lee met ${toPage('Ann', 'ann')}.`
  expect(autoLinkEntities(text, people)).toBe(`[Ann Lee](#entity=default%2Fpeople%2Fann%20lee.md) ${met}`)
  expect(autoLinkEntities(text, people, new Set(['default/people/ann lee.md']))).toBe(`Ann Lee ${met}`)
})

test('finds names with capitals although they are filed in small letters', () => {
  const entities = [entity('ann lee'), entity('focus')]
  expect(autoLinkEntities('We focus on what Ann Lee said about Focus.', entities)).toBe(
    `We focus on what [Ann Lee](#entity=default%2Fpeople%2Fann%20lee.md) said about ${toPage('Focus', 'focus')}.`,
  )
})

test('turns citations into links that search for the title', () => {
  expect(linkCitations('see [[Q3 (draft)]] and [[预算]]')).toBe(
    'see [Q3 (draft)](#wikisearch=Q3%20%28draft%29) and [预算](#wikisearch=%E9%A2%84%E7%AE%97)',
  )
  expect(linkCitations('[[Pricing|our prices]]')).toBe('[our prices](#wikisearch=Pricing)')
  // A bar with a space on both sides belongs to the title, and one without spaces begins the other
  // words. So "Acme | Sync|yesterday" is split at its second bar.
  expect(linkCitations('[[Plan|the plan]] of [[Acme | Sync]], [[Acme | Sync|yesterday]]')).toBe(
    '[the plan](#wikisearch=Plan) of [Acme \\| Sync](#wikisearch=Acme%20%7C%20Sync), [yesterday](#wikisearch=Acme%20%7C%20Sync)',
  )
  // "300" is a size and not a description, so the picture keeps its file name as text. "Note 4"
  // has no image type and becomes a search link in spite of its "!".
  expect(linkCitations('| [[Plan\\|the plan]] | ![[my map.png|300]] ![[Note 4]] |')).toBe(
    '| [the plan](#wikisearch=Plan) | ![my map.png](my%20map.png) [Note 4](#wikisearch=Note%204) |',
  )
  // Half an emoji can't be encoded, so the address gets the replacement character, while the shown
  // words keep the half.
  expect(linkCitations('[[cut \ud83d]]')).toBe('[cut \ud83d](#wikisearch=cut%20%EF%BF%BD)')
  // These stay as they are: one character is too few, a line break or code rules a citation out,
  // and 401 characters are one too many.
  const others = `[[a]] [[two\nlines]] \`[[code]]\` [[${'x'.repeat(401)}]]`
  expect(linkCitations(others)).toBe(others)
})
