import { expect, test } from 'vitest'
import { unifiedDiff } from './diff-hunks.ts'
import { myers } from './line-diff.ts'

const numbered = (count: number, changed: Record<number, string> = {}) =>
  Array.from({ length: count }, (_, index) => `${changed[index + 1] ?? `l${index + 1}`}\n`).join('')
const headers = (text: string) => text.split('\n').filter((line) => line.startsWith('@@'))

test('a diff shows each change with three lines around it', () => {
  const cases: [before: string, after: string, lines: string[]][] = [
    ['a\nb', 'a\nb\n', []],
    ['', 'x\ny\n', ['@@ -1,0 +1,2 @@', '+x', '+y']],
    ['x\ny\n', '', ['@@ -1,2 +1,0 @@', '-x', '-y']],
    ['\n', '', ['@@ -1,1 +1,0 @@', '-']],
    ['a\r\n', 'a\n', ['@@ -1,1 +1,1 @@', '-a\r', '+a']],
    [
      numbered(8),
      numbered(8, { 4: 'l4x' }),
      ['@@ -1,7 +1,7 @@', ' l1', ' l2', ' l3', '-l4', '+l4x', ' l5', ' l6', ' l7'],
    ],
  ]
  for (const [before, after, lines] of cases) expect(unifiedDiff(before, after).text).toBe(lines.join('\n'))
})

test('changes close to each other are shown together', () => {
  const cases: [count: number, changed: number[], headers: string[]][] = [
    [30, [2, 28], ['@@ -1,5 +1,5 @@', '@@ -25,6 +25,6 @@']],
    [30, [10, 17], ['@@ -7,14 +7,14 @@']],
    [30, [10, 18], ['@@ -7,7 +7,7 @@', '@@ -15,7 +15,7 @@']],
  ]
  for (const [count, changed, expected] of cases) {
    const after = numbered(count, Object.fromEntries(changed.map((line) => [line, 'x'])))
    const { text, added, removed } = unifiedDiff(numbered(count), after)
    expect([headers(text), added, removed]).toEqual([expected, changed.length, changed.length])
  }
  const inserted = unifiedDiff(numbered(20), numbered(20).replace('l6\n', 'new\nl6\n'))
  expect(headers(inserted.text)).toEqual(['@@ -3,6 +3,7 @@'])
})

test('removed lines come before the added ones, with as few changes as possible', () => {
  const operations = myers([...'ABCABBA'], [...'CBABAC'])!
  expect(operations.map(({ kind, line }) => kind + line).join(',')).toBe('-A,-B, C,+B, A, B,-B, A,+C')
})

test('texts that are too long or too different are not compared', () => {
  const replaced = (lines: number, more = '') =>
    numbered(
      3000,
      Object.fromEntries(Array.from({ length: lines }, (_, index) => [index + 1, `n${index}`])),
    ) + more
  const cases: [before: string, after: string, isTooLarge: boolean][] = [
    [numbered(4000), numbered(4000).replaceAll('l', 'm'), true],
    [numbered(7000), numbered(7001), true],
    [numbered(7000), numbered(7000), true],
    [numbered(3000), replaced(750), false],
    [numbered(3000), replaced(751), true],
    ['', numbered(3000), false],
    [numbered(3000), '', false],
    [numbered(3000), replaced(750, 'one more'), true],
  ]
  expect(cases.map(([before, after]) => unifiedDiff(before, after).tooLarge)).toEqual(
    cases.map(([, , is]) => is),
  )
})
