/*
 * Checks how people and projects are found in texts by name and alias. `mentionSearch` looks for
 * one of them and returns the first match, `nameFinder` looks for many at once and returns a map
 * from each one found to its match, and `givenNames` tells which first names are clear enough to
 * stand for a person.
 */
import { expect, test } from 'vitest'
import { givenNames, mentionSearch, nameFinder } from './names-in-text.ts'

const person = (name: string, ...aliases: string[]) => ({ name, aliases, kind: 'person' })

// Each row has a name, a text and the mention as it is expected back, null for none. In "小李明天提交"
// the two characters of 李明 belong to different words, 小李 and 明天, so nothing is found until the
// name comes again later.
test.each([
  ['Ann', 'The planning, annual and JoAnn', null],
  ['ann', 'Ask ANN.', 'ANN'],
  ['Ann', '请Ann负责', 'Ann'],
  ['Ann Lee', 'with Ann\nLee today', 'Ann\nLee'],
  ['Ann Lee', 'Ann Leeds', null],
  ['José', 'Joséphine', null],
  ['小明', '会上王小明说', '小明'],
  ['李明', '小李明天提交', null],
  ['李明', '小李明天提交，李明和我看', '李明'],
  ['राम', 'रामा आई', null],
  ['राम', 'रामा और राम', 'राम'],
  ['Иван', 'Иванов', null],
  ['محمد', 'قال لمحمد ذلك', 'محمد'],
  ['محمد', 'المحمدي', null],
  ['สมชาย', 'ประชุมกับสมชายพรุ่งนี้', 'สมชาย'],
  ['민수', '김민수에게', '민수'],
  ['C++', 'in c++20', 'c++'],
  ["O'Neil", 'Ask O’Neil', 'O’Neil'],
  ['İlker', 'Dün İlker geldi', 'Ilker'],
  ['Işık', 'DÜN IŞIK GELDİ', 'IŞIK'],
  ['Νίκος', 'Ο ΝΙΚΟΣ ήρθε', 'ΝΙΚΟΣ'],
  ['Алёна', 'Алена пришла', 'Алена'],
  ['أحمد', 'قال احمد', 'احمد'],
  ['A', 'a A', null],
  ['Will', 'What will Willow do? ', null],
  ['will', 'what will Will do', 'Will'],
  ['Will', 'Will you come? Then tell them.', null],
  ['Will', 'We wait.\n- Will Ann come?', null],
  ['Will', 'Will, can you come?', 'Will'],
  ['Will', 'Will sends it.', 'Will'],
  ['Mark', 'Done. Mark the date', null],
  ['Mark', 'Done. Mark will call', 'Mark'],
  ['May', 'We move in May.', null],
  ['May', 'On 5 May, or May 7', null],
  ['May', 'We move in May. Ask May.', 'May'],
  ['Will Ray', 'ask will ray', 'will ray'],
])('%j in %j', (name, text, expected) => {
  // The name under test is an alias, and a second Zoe is there as a rival; neither "Zoe" nor "Zoe
  // Ray" occurs in the texts, so only the alias can match.
  const [it, zoe] = [person('Zoe Ray', name), person('Zoe')]
  expect(mentionSearch(it, [it, zoe])(text)?.[0] ?? null).toBe(expected)
  // The search among many names agrees with that for one.
  expect([...nameFinder([zoe, it])(text).keys()]).toEqual(expected ? [it] : [])
})

test('the earliest mention counts, with the longest name that begins there', () => {
  const search = mentionSearch(person('Lee', 'Ann', 'Ann Lee'), [])
  expect(search('Hi Ann Lee')?.[0]).toBe('Ann Lee')
  expect(search('Lee, Ann Lee')?.index).toBe(0)
  // "Ann Lee" fails at the edge of the word "Leeds", but the shorter alias that begins at the same
  // place still counts.
  expect(search('Ann Leeds')?.[0]).toBe('Ann')
})

test('a longer name that contains a shorter one belongs to somebody else', () => {
  const people = ['Ann', 'Ann Lee', 'Lee', '王明', '王明华'].map((name) => person(name))
  const plan = { ...person('Ann Lee plan'), kind: 'project' }
  const find = nameFinder([...people, plan])
  const named = (text: string) => [...find(text)].map(([{ name }, { index }]) => `${name} ${index}`)
  expect(named('Ann Lee and 王明华')).toEqual(['Ann Lee 0', '王明华 12'])
  // The expected order is that of `people`, not of the places in the text.
  expect(named('Ann Lee met Ann, 王明华和王明')).toEqual(['Ann 12', 'Ann Lee 0', '王明 21', '王明华 17'])
  // A project's longer name doesn't hide the person in it, though "Ann" and "Lee" alone still
  // yield to "Ann Lee".
  expect(named('The Ann Lee plan')).toEqual(['Ann Lee 4', 'Ann Lee plan 4'])
})

test('a given name stands for a person if nobody else has it', () => {
  const people = [
    person('mara stone'),
    person('Mara Stone'),
    person('tom lee'),
    person('tom kim'),
    person('jo lee'),
    person('oscar'),
    person('王 小明'),
    { ...person('harbor plan'), kind: 'project' },
  ]
  // Both spellings of Mara Stone keep "mara", as the same full name is no rival, whereas the two
  // Toms rule each other out.
  expect([...givenNames(people)].map(([{ name }, given]) => [name, given])).toEqual([
    ['mara stone', 'mara'],
    ['Mara Stone', 'mara'],
  ])
})
