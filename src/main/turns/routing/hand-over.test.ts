import { expect, test } from 'vitest'
import type { AgentId } from '../../../shared/agent-profiles.ts'
import { ASSISTANT_DEFAULTS } from '../../../shared/defaults.ts'
import { speaking } from '../../assistant/conversation/speaking.ts'
import { claimedHandOff, handedOn, noCliReminder } from './hand-over.ts'

test('finds answers that say an agent is at work', () => {
  const claims = [
    "I've handed this off to Claude in the background.",
    "I'm handing it to an agent now.",
    'This takes a while, so I am running it in the background.',
    '已经让 Claude 去查了',
    '交给后台 agent 了，稍等',
  ]
  const others = [
    '',
    'Claude wrote the summary yesterday.',
    'You can hand it to Ben.',
    'The music is running in the background.',
    '可以交给小王',
  ]
  const claimsIt = (content: string) =>
    claimedHandOff({ content, held: [], hasActed: false }, 'latest AI news') !== null
  expect(claims.filter((answer) => !claimsIt(answer))).toEqual([])
  expect(others.filter(claimsIt)).toEqual([])
  // These messages are not for agents, or something else was done for them.
  const [content = ''] = claims
  expect(claimedHandOff({ content, held: [], hasActed: false }, 'What did you do for me?')).toBeNull()
  expect(claimedHandOff({ content, held: [], hasActed: true }, 'latest AI news')).toBeNull()
})

test('says how to get an agent', () => {
  const agent = { id: 'codex' as const, name: 'Codex CLI', found: true, state: 'needs_login' as const }
  expect(noCliReminder(speaking('other'), [agent])).toMatch(
    /^\n\n💡 Codex CLI: Needs sign-in — run codex once/,
  )
  expect(noCliReminder(speaking('zh'), [{ ...agent, found: false, state: 'missing' }])).toMatch(
    /^\n\n💡 装上 Claude/,
  )
  expect(noCliReminder(speaking('other'), [{ ...agent, state: 'ready' }])).toContain('ask it with “@codex”')
})

test('agents that are ready take over, and change files only if the message asks for it', () => {
  const state = (id: AgentId) => (id === 'codex' ? ('needs_login' as const) : ('ready' as const))
  const agents = (['claude', 'gemini', 'codex'] as const).map((id) => ({
    id,
    name: id,
    found: true,
    state: state(id),
  }))
  const workspace = { id: 'w', name: 'Shop', path: '/w', level: 'edit' as const, createdAt: 0 }
  const facts = {
    ...speaking('other'),
    text: 'ask gemini why it is slow',
    typed: 'ask gemini why it is slow',
    agents,
    workspace,
    settings: ASSISTANT_DEFAULTS,
    files: [],
  }
  // The model doesn't always repeat whom the user has named.
  const whole = { agent: null, subtasks: [] }
  expect(handedOn(whole, { mayDelegate: 'claude' }, facts)).toEqual({
    who: { kind: 'agent', agent: 'gemini', text: 'why it is slow', task: 'why it is slow' },
    note: '',
    workspace: { ...workspace, level: 'read' },
  })
  expect(handedOn(whole, { mayDelegate: null }, facts)).toBeNull()
  const instead = handedOn(
    { agent: 'codex', subtasks: [] },
    { mayDelegate: 'claude', unable: 'codex' },
    facts,
  )
  expect(instead).toMatchObject({
    who: { agent: 'claude' },
    note: expect.stringMatching(/^Codex CLI: .* Claude Code takes/),
  })
  const fix = { text: 'Fix the typo in ./docs/a.md', typed: 'Fix the typo in ./docs/a.md' }
  expect(handedOn(whole, { mayDelegate: 'claude' }, { ...facts, ...fix, workspace: null })).toMatchObject({
    who: null,
    note: expect.stringMatching(/^To change files, a teammate needs a workspace/),
  })
  const pieces = ['a', 'b'].map((task) => ({ task, agent: null }))
  expect(
    handedOn({ agent: null, subtasks: pieces }, { mayDelegate: 'claude' }, { ...facts, ...fix }),
  ).toMatchObject({
    who: { subtasks: [{ agent: 'claude', task: 'a' }, { task: 'b' }] },
    workspace,
  })
})
