/*
 * Checks how agent reports become a reply, with and without a working model. `answer` sets what
 * the in-house model returns, and `requests` keeps what was sent to it, so one half of the tests
 * reads the prompt and the other reads the fallback text. Each test spreads the shared `turn` and
 * replaces only the field it is about.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../../testing/models.ts'
import { speaking } from '../../assistant/conversation/speaking.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { writeUp } from './write-up.ts'
import type { Teamwork } from './write-up-prompt.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()
beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue())

const turn: AgentTurn = {
  signal: new AbortController().signal,
  setStatus() {},
  asked: 'Which offer is better?',
  history: [],
  files: [],
  workspace: null,
  ...speaking('other'),
}
const status = { en: 'Writing…', zh: '在写…' }

/**
 * Returns the contents of all messages in the last request as one text, so a pattern can span
 * system and user messages. The check on the reply proves that the model wrote it and the fallback
 * wasn't used.
 */
async function prompt(
  findings: string | string[],
  teamwork?: Teamwork,
  level?: 'read' | 'run',
): Promise<string> {
  answer(IN_HOUSE, saying('Written up.'))
  const workspace = level ? { id: 'w', name: 'Site', path: '/site', level, createdAt: 0 } : null
  expect(await writeUp({ ...turn, workspace }, [findings].flat(), { status, teamwork })).toBe('Written up.')
  return JSON.parse(requests.at(-1)!.body)
    .messages.map(({ content }: { content: string }) => content)
    .join('\n')
}

test('the model gets the findings as material, with what may be said about the folder', async () => {
  // One character over the limit of 12,000: the cut keeps 12,000 and the notice names the full
  // length, 12001.
  expect(await prompt('x'.repeat(12_001))).toContain(
    `Which offer is better?\n\n[Background agent findings]\n${'x'.repeat(12_000)}\n… [agent output truncated — 12001 chars total]`,
  )
  // The limit holds for each report, so a long first one leaves the second whole.
  expect(await prompt(['x'.repeat(20_000), 'The second found it.'])).toContain('The second found it.')
  expect(await prompt('Found it.', undefined, 'read')).toContain('The folder is READ-ONLY')
  expect(await prompt('Found it.', undefined, 'run')).not.toContain('READ-ONLY')
  expect(await prompt('…', { mode: 'together', agents: 3, hasCopies: true })).toMatch(
    /nothing is in the user's folder yet[\s\S]*\[Findings from 3 teammates\]/,
  )
  expect(await prompt('…', { mode: 'chain', final: 'codex', isFinalDone: false })).toMatch(
    /Codex CLI, did not finish[\s\S]*\[Findings from teammates working one after another\]/,
  )
})

test('without a model, the findings are the reply, but for lines about the agent’s own surroundings', async () => {
  answer(IN_HOUSE, { status: 500 })
  // Two lines go: one contains `/users/` once lowercased, the other `settings.local.json`. That
  // leaves five line breaks in a row, which shrink to two.
  const findings =
    'The second one is better.\nWrote /Users/me/project/a.py\n\n\n\n\nAdd it to settings.local.json\nIt costs less.'
  expect(await writeUp(turn, [findings], { status })).toBe('The second one is better.\n\nIt costs less.')
  expect(await writeUp(turn, ['x'.repeat(500_000)], { status })).toMatch(
    /^x{50000}\n… \[agent output truncated/,
  )
  // Nothing would be left of this one.
  expect(await writeUp(turn, ['See /Users/me/offer.txt'], { status })).toBe('See /Users/me/offer.txt')
})

test('a cancelled turn gets no reply', async () => {
  const cancelled = new AbortController()
  // The abort comes while the request is under way. `writeUp` then rethrows the reason instead of
  // returning "Found" as the reply.
  answer(IN_HOUSE, () => {
    cancelled.abort(new Error('Cancelled.'))
    return { status: 500 }
  })
  await expect(writeUp({ ...turn, signal: cancelled.signal }, ['Found'], { status })).rejects.toThrow(
    'Cancelled.',
  )
})
