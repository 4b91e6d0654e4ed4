import { expect, test } from 'vitest'
import { claimsDelegation, noCliReminder } from './hand-over.ts'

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
  expect(claims.filter((answer) => !claimsDelegation(answer))).toEqual([])
  expect(others.filter(claimsDelegation)).toEqual([])
})

test('says how to get an agent', () => {
  const agent = { id: 'codex' as const, name: 'Codex CLI', found: true, state: 'needs_login' as const }
  expect(noCliReminder('any news?', [agent])).toMatch(/^\n\n💡 Codex CLI: Needs sign-in — run codex once/)
  expect(noCliReminder('有什么新闻', [{ ...agent, found: false, state: 'missing' }])).toMatch(
    /^\n\n💡 装上 Claude/,
  )
})
