import { expect, test } from 'vitest'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import { AgentFailure, type FailureReason } from '../../agents/output/agent-failure.ts'
import { speaking } from '../../assistant/conversation/speaking.ts'
import { legFailure } from './leg-failure.ts'

const workspace = (level: Workspace['level']): Workspace => ({
  id: 'w',
  name: 'Site',
  path: '/site',
  level,
  createdAt: 0,
})
test.each<[FailureReason, note: string, cardLine: string]>([
  [
    { kind: 'quota', back: '5pm', resetsAt: null },
    "Codex CLI is out of quota for now (its own limit, back 5pm) — here's my own take:",
    'Out of quota — back later',
  ],
  [
    { kind: 'quota', back: '2 hours', resetsAt: new Date(2026, 0, 5, 17, 30).getTime() },
    "Codex CLI is out of quota for now (its own limit, back at 17:30) — here's my own take:",
    'Out of quota — back at 17:30',
  ],
  [
    { kind: 'outdated', needs: '' },
    "Codex CLI needs an update first — run `npm install -g @openai/codex` in a terminal, then send this again. Here's my own take meanwhile:",
    'Too old — update it',
  ],
  [
    { kind: 'login', hasExpired: false },
    'One small step first 🙂 Codex CLI needs a sign-in — run `codex login` in a terminal on this Mac, then send me the task again. Everyday questions I can keep answering right away in the meantime.',
    'Needs sign-in — run codex once in a terminal',
  ],
  [
    { kind: 'timeout', minutes: 12 },
    "Codex CLI ran for 12 minutes without finishing, so I stopped it — try a smaller piece of the task. Here's my own take meanwhile:",
    'Codex CLI ran for 12 minutes without finishing, so I stopped it — try a smaller piece of the task',
  ],
  [
    { kind: 'sandbox' },
    'Codex CLI can only run commands here with the programs bubblewrap and socat, which keep it inside its folder — install them, or set the workspace to "can edit files". Here\'s my own take meanwhile:',
    'Codex CLI can only run commands here with the programs bubblewrap and socat, which keep it inside its folder — install them, or set the workspace to "can edit files"',
  ],
  [
    { kind: 'unfenced' },
    "Nothing on this computer keeps Codex CLI from changing files, so it can't work where they may only be read — ask another teammate. Here's my own take meanwhile:",
    expect.stringMatching(/ask another teammate$/),
  ],
  [
    { kind: 'permission', wanted: 'command' },
    'Codex CLI wanted to run a command, which the background mode can\'t approve, so it stopped. Workspace "Site" does not allow commands: set it to "can edit and run commands" on the Workspaces page if it needs them. Here\'s my own take meanwhile:',
    expect.stringMatching(/if it needs them$/),
  ],
  [
    { kind: 'other' },
    "Codex CLI didn't come through this time, so here's my own take:",
    "Codex CLI didn't come through this time",
  ],
])('%j', (reason, note, cardLine) => {
  const error = new AgentFailure(reason, '')
  const context = { ...speaking('other'), workspace: workspace('edit') }
  expect(legFailure(error, 'codex', context)).toEqual({ note: `${note}\n\n`, cardLine })
})

test('the reason is in the language of the answer', () => {
  expect(legFailure(new Error('exit 3'), 'codex', { ...speaking('zh'), workspace: null })).toEqual({
    note: 'Codex CLI 这次没跑起来，我先直接答：\n\n',
    cardLine: 'Codex CLI 这次没跑起来',
  })
})
