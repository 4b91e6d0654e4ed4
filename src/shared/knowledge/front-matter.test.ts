/*
 * Checks that pages are split into front matter and body without losing a character, and that
 * values are read as one line whatever their YAML form.
 */
import { expect, test } from 'vitest'
import { fieldIn, splitFrontmatter, stripFrontmatter } from './front-matter.ts'

// A closing marker has to fill its line, so "a: ---" and "----" stay in the front matter. A block
// without any property counts as body.
test.each([
  ['---\ntitle: A\ntags: []\n---\nText\n', 'title: A\ntags: []', 'Text\n'],
  ['---\r\ntitle: A\r\n---\r\nText', 'title: A', 'Text'],
  ['---\n---\nText\n---\n', '', 'Text\n---\n'],
  ['---\na: ---\n----\n---', 'a: ---\n----', ''],
  ['Text\n---\na: b\n---\n', '', 'Text\n---\na: b\n---\n'],
  ['---\nnever closed', '', '---\nnever closed'],
  ['\ufeff---\ntitle: A\n---\n# A', 'title: A', '# A'],
  ['---\nA text: of two rules\n---\nText', 'A text: of two rules', 'Text'],
  ['---\nOnly a text\n---\nMore', '', '---\nOnly a text\n---\nMore'],
  ['\ufeff---\nOnly a text\n---\n', '', '---\nOnly a text\n---\n'],
  ['\ufeff# A', '', '# A'],
])('%j is taken apart and put together again', (page, front, body) => {
  const split = splitFrontmatter(page)
  expect(split).toMatchObject({ front, body })
  // An invisible mark at the beginning belongs to `head`, even where `front` is empty.
  expect(split.head + split.body).toBe(page)
  expect(stripFrontmatter(page)).toBe(body)
})

// In "C:\new\x", the \x is no valid JSON escape, so parsing fails and the backslashes stay as
// written.
test.each([
  [' plain ', 'plain'],
  ['"a \\"b\\" \\u00e9"', 'a "b" é'],
  ['"C:\\new\\x"', 'C:\\new\\x'],
  ["'it''s'", "it's"],
  ['"', '"'],
  ['Issue #5', 'Issue #5'],
  ['done  # a note', 'done'],
  ['>- # a note\n  two\n  lines', 'two lines'],
  ['>-\n  two\n  lines', 'two lines'],
  ['"two\n  lines" # a note', 'two lines'],
])('the value %j is read as %j', (raw, value) => {
  // The neighbours show that a value ends in time: neither the note nor `y` may run into it.
  expect(fieldIn(`x: 1\nowner: ${raw}\n\n# a note\ny: 2`, 'owner')).toBe(value)
})
