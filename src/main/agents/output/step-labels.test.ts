/*
 * Checks the labels of steps against a table of tools, inputs and expected texts. Each row becomes
 * one step that is labelled twice, once per language, and both results are compared together. The
 * rows share no state, so their order doesn't matter.
 */
import { expect, test } from 'vitest'
import type { StepFault } from './agent-output.ts'
import { stepLabel } from './step-labels.ts'

// A null label means that the step is hidden, as for a 'Write' with a fault. The 200 letters test
// the limit of 70 characters: 69 stay, and the ellipsis is the last. 'the  page' can't be parsed
// as an address, so its text is shown on one line instead.
test.each<[tool: string, detail: string, english: string | null, chinese: string | null, fault?: StepFault]>([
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
  ['Bash', 'npm test', 'Ran npm test, which failed', '运行了 npm test，没有成功', 'failed'],
  ['Bash', 'rm -rf src', "Couldn't run rm -rf src", '没能运行 rm -rf src', 'not run'],
  ['Write', 'docs/plan.md', 'Edited plan.md', '改了 plan.md'],
  ['Write', 'docs/plan.md', null, null, 'not run'],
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
  (tool, detail, english, chinese, fault) => {
    const step = { tool, detail, fault }
    // The second argument picks the language. Unknown tools bypass it, so their two labels are
    // equal.
    expect([stepLabel(step, ({ en }) => en), stepLabel(step, ({ zh }) => zh)]).toEqual([english, chinese])
  },
)
