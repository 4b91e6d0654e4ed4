/*
 * Pins the word patterns that tell a request to change files from one that only reads, judges or
 * wants text. The first test covers the general check, the second the narrower one built on it,
 * which also weighs words for prose against words for files.
 */
import { expect, test } from 'vitest'
import { changesFiles, isWriteAsk } from './ask-words.ts'

test('a request to write is told from a question about what was written', () => {
  const writes = [
    '各自实现一个 goodbye 函数',
    'add a retry to the client',
    '给 README.md 加一段两句话的项目介绍',
    '给 src/hello.py 的函数加 docstring',
    'update the README with the new flags',
    '@claude 把 src/math.js 里的 sub 改名成 subtract',
    '把标题换成英文',
    '@claude @codex replace "Thursday" with "Friday" in plan.md',
    'review the parser and fix what is wrong',
  ]
  // Several of these contain a writing verb: "don't fix" is blanked before matching, "add-on" is
  // excluded by its hyphen, and "replace" counts only with a later "with" or "by".
  const reads = [
    '分析一下这个项目',
    '看看这段代码写得好不好',
    'what is the address of the updated server',
    'read the document and tell me the deadline',
    'what is in the latest update',
    '删除了哪些文件',
    '@claude 研究一下这个仓库的架构，README 提到 add-on 机制',
    'what does this module add to the project?',
    "look for bugs, but don't fix anything",
    '检查一下代码，不要修改文件',
    'find a tool that could replace our ticket system',
    'tell me where "tea" stands, but don\'t replace it with anything',
  ]
  expect(writes.filter((text) => !isWriteAsk(text))).toEqual([])
  expect(reads.filter(isWriteAsk)).toEqual([])
})

// "Rewrite" is a word for prose, but "parse.ts" looks like a file name and outweighs it; the email
// names no file.
test.each([
  ['Write an email about the launch', false],
  ['Rewrite the parser in parse.ts', true],
  ['修复登录页的代码', true],
  ['把这段翻译成英文', false],
  ['Explain the tests', false],
])('%s: changes files %s', (task, expected) => {
  expect(changesFiles(task)).toBe(expected)
})
