/*
 * Checks the two questions asked about a pair of names, and the replacement of a name within a
 * text. Pairs are sorted into three groups by asking the stricter question first, then the looser
 * one. The replacement tests cover several scripts, longer names that contain the wanted one, and
 * a text that already has the new name.
 */
import { expect, test } from 'vitest'
import { hasSameLetters, isSpellingFix, replaceName } from './name-spelling.ts'

test('different spellings of one name are distinguished from different names', () => {
  // A part may differ in about a third of its letters: one of three in 王小名 and 王小明 (1 ≤ 1.02), but
  // not one of two in 王明 and 李明 (1 > 0.68). "-" has no parts at all, so it is like nothing, not
  // even ".".
  const pairs: [one: string, other: string, likeness: 'same' | 'near' | 'other'][] = [
    ['Marta', 'Martha', 'near'],
    ['annlee', 'Ann Lee', 'same'],
    ['Lena', 'Lenna', 'near'],
    ['Jon', 'John', 'near'],
    ['José', 'Jose', 'near'],
    ['Kristian', 'Christian', 'near'],
    ['王小名', '王小明', 'near'],
    ['Ann Lee', 'Ann Lee Smith', 'near'],
    ['Hele', 'Helen', 'near'],
    ['Zhang Wei', 'Zang Wei', 'near'],
    ['Micael', 'Michael', 'near'],
    ['Phil', 'Philp', 'near'],
    ['Sofi', 'Sofia', 'near'],
    ['Kenj', 'Kenji', 'near'],
    ['王小明', '王小华', 'near'],
    ['陈思远', '程思远', 'near'],
    ['Weller', 'Waller', 'near'],
    ['Lindkvist', 'Lindqvist', 'near'],
    ['Steven', 'Stephen', 'near'],
    ['Maya Lindkvist', 'Maia Lindqvist', 'near'],
    ['Kerim', 'Karim', 'near'],
    ['Paul', 'Paula', 'near'],
    ['Peter', 'Maria', 'other'],
    ['Ann Lee', 'Robert Stone', 'other'],
    ['Lena Hofmann', 'Jonas Hofmann', 'other'],
    ['王明', '李华', 'other'],
    ['王明', '李明', 'other'],
    ['Li', 'Wei Lin', 'other'],
    ['Ann', 'Ann Lee', 'other'],
    ['-', 'Ann', 'other'],
    ['-', '.', 'other'],
  ]
  // The order matters, since `isSpellingFix` is also true for names with the same letters.
  const likeness = (one: string, other: string) =>
    hasSameLetters(one, other) ? 'same' : isSpellingFix(one, other) ? 'near' : 'other'
  for (const [one, other, expected] of pairs) {
    expect([one, other, likeness(one, other)]).toEqual([one, other, expected])
    // The answer must not depend on which name comes first.
    expect([other, one, likeness(other, one)]).toEqual([other, one, expected])
  }
})

test('a name is replaced only where it is a word of its own, in any script', () => {
  const texts: [text: string, from: string, expected: string, others?: string[]][] = [
    ["Ann, Ann's and Annual", 'Ann', "$&, $&'s and Annual"],
    ['Ann负责，JoAnn不去', 'Ann', '$&负责，JoAnn不去'],
    ['会上王小名说好', '王小名', '会上$&说好'],
    ['小李明天问李明', '李明', '小李明天问$&'],
    ['Иванов и Иван', 'Иван', 'Иванов и $&'],
    ['Tom Lee, Tom Leeds, Tom', 'Tom', 'Tom Lee, $& Leeds, $&', ['Tom Lee']],
    ['राम, रामा', 'राम', '$&, रामा'],
    ['王明华和王明', '王明', '王明华和$&', ['王明华']],
    ['Ann Lee Smith, Ann Lee', 'Ann', 'Ann Lee Smith, Ann Lee', ['Ann Lee', 'Ann Lee Smith']],
  ]
  for (const [text, from, expected, others] of texts) {
    // "$&" as the new name shows that it is inserted literally. As a replacement pattern, it would
    // bring back the old name.
    expect(replaceName(text, from, '$&', others)).toBe(expected)
  }
})

test('the new name is left alone where the text already has it', () => {
  expect(replaceName('Ann asks Ann Lee.', 'Ann', 'Ann Lee')).toBe('Ann Lee asks Ann Lee.')
  expect(replaceName('Ann asks Ann Lee.', 'Ann Lee', 'Ann')).toBe('Ann asks Ann.')
  // 王小明 is longer and so is matched first and kept, which prevents 王王小明.
  expect(replaceName('小明问王小明', '小明', '王小明')).toBe('王小明问王小明')
})
