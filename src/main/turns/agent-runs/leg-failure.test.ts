import { expect, test } from 'vitest'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import { problemIn, problemInPlaceOfAnswer } from './agent-problem.ts'
import { AgentUnavailable, legFailure } from './leg-failure.ts'

test.each([
  ['Usage limit reached. Resets at 5pm', { kind: 'quota', back: '5pm', resetsAt: expect.any(Number) }],
  [
    'ERROR: You’ve hit your usage limit. Upgrade to Pro or try again at 3:05 PM.',
    { kind: 'quota', back: '3:05 PM', resetsAt: expect.any(Number) },
  ],
  [
    'You’ve hit your session limit · resets 3pm',
    { kind: 'quota', back: '3pm', resetsAt: expect.any(Number) },
  ],
  ['API Error: 400 version 2.1.251 or newer is required', { kind: 'outdated', needs: '2.1.251' }],
  [
    'Quota exceeded. Usage limit resets in 2 hours.',
    { kind: 'quota', back: '2 hours', resetsAt: expect.any(Number) },
  ],
  ['Invalid API key · Please run /login', { kind: 'login', hasExpired: true }],
  ['The rate limit of this API is 60 requests a minute.', null],
  ['To fix "Not logged in", sign in again.', null],
])('%s', (words, problem) => {
  // An answer may speak of such things. The reason for a failure means them.
  expect(problemInPlaceOfAnswer(words)).toEqual(problem)
  if (problem)
    expect(problemIn(`Codex CLI exited with code 1 and no output. Last stderr: ${words}`)).toEqual(problem)
  expect(problemInPlaceOfAnswer(words.padEnd(1200))).toBeNull()
})

const workspace = (level: Workspace['level']): Workspace => ({
  id: 'w',
  name: 'Site',
  path: '/site',
  level,
  createdAt: 0,
})
const denied =
  'Antigravity stopped because the task needed a permission it cannot ask for in the background (running a command).'

test.each([
  [
    new AgentUnavailable({ kind: 'quota', back: '5pm', resetsAt: null }),
    "Codex CLI is out of quota for now (its own limit, back 5pm) — here's my own take:",
    'Out of quota — back later',
  ],
  [
    new AgentUnavailable({
      kind: 'quota',
      back: '2 hours',
      resetsAt: new Date(2026, 0, 5, 17, 30).getTime(),
    }),
    "Codex CLI is out of quota for now (its own limit, back at 17:30) — here's my own take:",
    'Out of quota — back at 17:30',
  ],
  [
    new AgentUnavailable({ kind: 'login', hasExpired: false }),
    'One small step first 🙂 Codex CLI needs a sign-in — run `codex login` in a terminal on this Mac, then send me the task again. Everyday questions I can keep answering right away in the meantime.',
    'Needs sign-in — run codex once in a terminal',
  ],
  [
    new Error('Codex CLI timed out after 12 minutes. Try a smaller task, or run it in a terminal.'),
    "Codex CLI ran for 12 minutes without finishing, so I stopped it — try a smaller piece of the task. Here's my own take meanwhile:",
    'Codex CLI ran for 12 minutes without finishing, so I stopped it — try a smaller piece of the task',
  ],
  [
    new Error('sandbox-missing'),
    'Codex CLI can only run commands here with the programs bubblewrap and socat, which keep it inside of its folder — install them, or set the workspace to "can edit files". Here\'s my own take meanwhile:',
    'Codex CLI can only run commands here with the programs bubblewrap and socat, which keep it inside of its folder — install them, or set the workspace to "can edit files"',
  ],
  [
    new Error(denied),
    'Codex CLI wanted to run a command, which the background mode can\'t approve, so it stopped. Workspace "Site" does not allow commands: set it to "can edit and run commands" on the Workspaces page if it needs them. Here\'s my own take meanwhile:',
    expect.stringMatching(/if it needs them$/),
  ],
  [
    new Error('exit 3'),
    "Codex CLI didn't come through this time, so here's my own take:",
    "Codex CLI didn't come through this time",
  ],
])('%s', (error, note, cardLine) => {
  const context = { asked: 'Fix the tests', workspace: workspace('edit') }
  expect(legFailure(error, 'codex', context)).toEqual({ note: `${note}\n\n`, cardLine })
})

test('the reason is in the language of the question', () => {
  expect(legFailure(new Error('exit 3'), 'codex', { asked: '修一下测试', workspace: null })).toEqual({
    note: 'Codex CLI 这次没跑起来，我先直接答：\n\n',
    cardLine: 'Codex CLI 这次没跑起来',
  })
})
