/*
 * Covers the search for a few names, the finder that tells which of many owners a text names, and
 * the choice of given names that lead to one person. Each name in the first table goes through
 * both searches, which have to agree.
 */
import { expect, test } from 'vitest'
import { givenNames, nameFinder, nameSearch } from './names-in-text.ts'

// "Will" finds nothing in its row because the lowercase "will" is skipped as an everyday word and
// "Willow" goes on after the name. "A" is too short to count as a name.
test.each([
  ['Ann', 'The planning, annual and JoAnn', null],
  ['ann', 'Ask ANN.', 'ANN'],
  ['Ann', '请Ann负责', 'Ann'],
  ['Ann Lee', 'with Ann\nLee today', 'Ann\nLee'],
  ['Ann Lee', 'Ann Leeds', null],
  ['José', 'Joséphine', null],
  ['小明', '会上王小明说', '小明'],
  ['C++', 'in c++20', 'c++'],
  ["O'Neil", 'Ask O’Neil', 'O’Neil'],
  ['A', 'a A', null],
  ['Will', 'What will Willow do? ', null],
  ['will', 'what will Will do', 'Will'],
  ['Will Ray', 'ask will ray', 'will ray'],
])('%j in %j', (name, text, expected) => {
  expect(nameSearch([name])(text)?.[0] ?? null).toBe(expected)
  // The search among many names agrees with that for one.
  const find = nameFinder(
    new Map([
      ['other', ['Zoe']],
      ['it', ['Zoe Ray', name]],
    ]),
  )
  // Neither "Zoe" nor "Zoe Ray" is in these texts, so "it" can be found only by the name under
  // test.
  expect([...find(text).keys()]).toEqual(expected ? ['it'] : [])
})

test('the first name counts, and the longest that begins there', () => {
  const search = nameSearch(['Lee', 'Ann', 'Ann Lee'])
  expect(search('Hi Ann Lee')?.[0]).toBe('Ann Lee')
  expect(search('Lee, Ann Lee')?.index).toBe(0)
  // "Ann Lee" is tried first but fails at the "d" that follows, which leaves the shorter name.
  expect(search('Ann Leeds')?.[0]).toBe('Ann')
})

// Both pages of Mara count as one person, since the family names match once lowercased. Tom has
// two family names, "jo" is under three letters, "oscar" has no family name, and the last two are
// not Latin or not a person.
test('a given name leads to the one person who has it', () => {
  const person = (name: string, wiki = 'work') => ({ name, wiki, kind: 'person' })
  const people = [
    person('mara stone'),
    person('Mara Stone', 'home'),
    person('tom lee'),
    person('tom kim'),
    person('jo lee'),
    person('oscar'),
    person('王 小明'),
    { ...person('harbor plan'), kind: 'project' },
  ]
  expect([...givenNames(people)].map(([{ wiki }, name]) => [wiki, name])).toEqual([
    ['work', 'mara'],
    ['home', 'mara'],
  ])
})
