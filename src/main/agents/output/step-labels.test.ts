import { expect, test } from 'vitest'
import { stepLabel } from './step-labels.ts'

test.each([
  ['WebSearch', 'release notes 2026', 'Searched "release notes 2026"', '搜索「release notes 2026」'],
  ['WebSearch', ' ', 'Searched the web', '搜了一下'],
  [
    'WebFetch',
    'https://www.northpine.example:8443/a?b',
    'Read northpine.example:8443',
    '读了网页 northpine.example:8443',
  ],
  ['WebFetch', 'the  page', 'Read the page', '读了网页 the page'],
  ['Read', '/Users/maya/app/package.json', 'Read package.json', '读了 package.json'],
  ['Grep', 'session', 'Looked for session', '找了 session'],
  ['LS', '', 'Looked through files', '翻了一下文件'],
  ['Bash', 'npm test', 'Ran npm test', '运行了 npm test'],
  ['Bash', 'x'.repeat(200), `Ran ${'x'.repeat(69)}…`, `运行了 ${'x'.repeat(69)}…`],
  ['Write', 'docs/plan.md', 'Edited plan.md', '改了 plan.md'],
  ['SomethingNew', 'x', 'SomethingNew: x', 'SomethingNew: x'],
  ['SomethingNew', '', 'SomethingNew', 'SomethingNew'],
  ['mcp__ombrel__ombrel__discover', 'x', 'Used an Ombrel tool', '用了 Ombrel 的工具'],
  [
    'mcp__ombrel__note-taker__past_meetings',
    '',
    'Used note-taker · past meetings',
    '用了 note-taker · past meetings',
  ],
  ['mcp__github__list_commits', '', 'Used github · list commits', '用了 github · list commits'],
  ['mcp__big_query', '', 'Used big_query', '用了 big_query'],
  ['ToolSearch', 'x', null, null],
  ['TaskUpdate', '1', null, null],
  ['Agent', 'Find the tests', null, null],
])(
  'the step %s with the input "%s" is described in English and Chinese',
  (tool, detail, english, chinese) => {
    expect([stepLabel(tool, detail, ({ en }) => en), stepLabel(tool, detail, ({ zh }) => zh)]).toEqual([
      english,
      chinese,
    ])
  },
)
