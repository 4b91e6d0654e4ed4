/*
 * Pins down how command lines and pairs of names and values are read, and that a written command
 * line is read back unchanged. The tables cover quotes, backslashes, line breaks, leading
 * assignments and input that yields null. A separate test sends a large set of awkward words
 * through formatCommandLine and parseCommandLine.
 */
import { expect, test } from 'vitest'
import { formatCommandLine, parseCommandLine, parsePairLines } from './command-line.ts'

// A row without a third entry expects an empty environment. The word env is swallowed only if both
// an assignment and a command follow it, so "env KEY=abc" keeps env as its command.
test.each<[line: string, words: string[], env?: Record<string, string>]>([
  ['npx -y  some-server\t~/Documents', ['npx', '-y', 'some-server', '~/Documents']],
  [
    'node "/My Files/a.js" \'/My Files/b.js\' /My\\ Files/c.js',
    ['node', '/My Files/a.js', '/My Files/b.js', '/My Files/c.js'],
  ],
  ['run --path="My Files"/x', ['run', '--path=My Files/x']],
  [`run "" ''`, ['run', '', '']],
  [
    String.raw`run "say \"hi\" \\ \$A \n" 'C:\dir'`,
    ['run', String.raw`say "hi" \ $A \n`, String.raw`C:\dir`],
  ],
  [String.raw`run it\'s C:\\dir end\ `.trim(), ['run', "it's", String.raw`C:\dir`, 'end\\']],
  [`run "it's" 'a "b"'`, ['run', "it's", 'a "b"']],
  ['run "open to the end', ['run', 'open to the end']],
  ['运行 --目录=~/文稿 "我的 文件" 全角　空格', ['运行', '--目录=~/文稿', '我的 文件', '全角', '空格']],
  ['run \\\n  --one \\\r\n  two\nthree', ['run', '--one', 'two', 'three']],
  ['run $HOME | tee > x; y && z *', ['run', '$HOME', '|', 'tee', '>', 'x;', 'y', '&&', 'z', '*']],
  [`run '{"a": ["b c"], "d": "\\\\n"}'`, ['run', `{"a": ["b c"], "d": "\\\\n"}`]],
  [
    'KEY=abc URL="https://x.test/?a=b c" npx server A=1',
    ['npx', 'server', 'A=1'],
    { KEY: 'abc', URL: 'https://x.test/?a=b c' },
  ],
  ['env KEY=abc npx server', ['npx', 'server'], { KEY: 'abc' }],
  ['A=1 env B=2 npx', ['npx'], { A: '1', B: '2' }],
  ['env', ['env']],
  ['env npx', ['env', 'npx']],
  ['env KEY=abc', ['env', 'KEY=abc']],
  ['1A=x 名=值 npx', ['1A=x', '名=值', 'npx']],
  ["'KEY=abc' x", ['KEY=abc', 'x']],
])('the command line %s', (line, [command, ...args], env = {}) => {
  expect(parseCommandLine(line)).toEqual({ command, args, env })
})

// Assignments alone do not make a command, and neither does a quoted empty word.
test.each(['', ' \n', 'KEY=abc', 'A=1 B=2 ', "''"])('there is no command in "%s"', (line) => {
  expect(parseCommandLine(line)).toBeNull()
})

test('a command that was written as a line is read as the same words, whatever they contain', () => {
  const parts = [
    'a',
    ' ',
    "'",
    '"',
    '\\',
    '$',
    '`',
    '\n',
    '=',
    '',
    'env',
    'A=1',
    '~/x',
    '名字',
    '　',
    '😀',
    '#',
    '-',
    '{"k": "v"}',
  ]
  // Each of the 19 parts is joined with each part, itself included, which gives 361 words. Only
  // the empty one is dropped as a command, but it stays among the arguments.
  const words = parts.flatMap((one) => parts.map((other) => one + other))
  for (const command of words.filter(Boolean)) {
    // The last list matters for the command env: without quotes, "env A=1 b" would be read as the
    // command b with A in its environment.
    for (const args of [[], words, ['A=1', 'b']]) {
      expect(parseCommandLine(formatCommandLine(command, args))).toEqual({ command, args, env: {} })
    }
  }
  // The round trip would also pass if every word were quoted, so this fixes the exact text: plain
  // words stay bare, and an apostrophe closes the quotes, is escaped and opens them again.
  expect(formatCommandLine('npx', ['-y', '@scope/server', '~/My Files', '--x=1', "it's", ''])).toBe(
    String.raw`npx -y @scope/server '~/My Files' --x=1 'it'\''s' ''`,
  )
})

// A repeated name keeps its last value, and a single bad line turns the whole result into null,
// even after a good one.
test.each<[string, ':' | '=', ReturnType<typeof parsePairLines>]>([
  [
    'X-Workspace:  team-1 \r\n\n X-Url: https://a.test:80',
    ':',
    { 'X-Workspace': 'team-1', 'X-Url': 'https://a.test:80' },
  ],
  ['KEY=a=b\nKEY = c', '=', { KEY: 'c' }],
  ['EMPTY=', '=', { EMPTY: '' }],
  ['', ':', {}],
  ['X-Key value', ':', null],
  ['X Key: value', ':', null],
  [': value', ':', null],
  ['GOOD=1\n1BAD=2', '=', null],
])('the lines %j with "%s" between name and value', (text, separator, pairs) => {
  expect(parsePairLines(text, separator)).toEqual(pairs)
})
