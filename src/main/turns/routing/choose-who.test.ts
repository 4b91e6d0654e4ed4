/*
 * Checks two decisions of `chooseWho` from end to end, with scripted model replies. In each test
 * the message stays the same and one input changes, so a different route can only come from that
 * input.
 */
import { expect, test } from 'vitest'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { agentTurn, useAgents } from '../../../testing/agent-turn.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../../testing/models.ts'
import { chooseWho } from './choose-who.ts'

useFreshHome()
useLocalPrograms()
useAgents()
useBareDesktop()

test('a "yes" goes to the assistant that has asked, though a scheduled task has reported since', async () => {
  const yes: BotMessage = { role: 'user', content: 'Yes', ts: 5, chosen: { mode: 'agent' } }
  const reminder: BotMessage[] = [
    { role: 'system', content: '⏰ Tea', ts: 3 },
    { role: 'assistant', content: 'Time for tea.', ts: 4 },
  ]
  // `chooseWho` passes these rows only to `approvesCard`, so the flag on the question acts through
  // that early return, before any facts are gathered.
  const answeredBy = async (question: BotMessage) => {
    // The message to route has to come last.
    const history = [question, ...reminder, yes]
    return (await chooseWho({ ...agentTurn(), asked: 'Yes' }, yes, history)).who.kind
  }
  const question: BotMessage = { role: 'assistant', content: 'Shall I send it?', ts: 2 }
  expect(await answeredBy({ ...question, asksGoAhead: true })).toBe('assistant')
  // Without the flag, the agent mode chosen for the message decides.
  expect(await answeredBy(question)).toBe('agent')
})

test('a model is asked whether a time in a message for an agent says when to work', async () => {
  const ask = async (plan: Record<string, unknown>) => {
    // The reply has to be set before `chooseWho` runs, as the planner is called inside it.
    answer(IN_HOUSE, saying(plan))
    const message: BotMessage = { role: 'user', content: '@codex change the deadline to Friday', ts: 1 }
    return (await chooseWho({ ...agentTurn(), asked: message.content }, message, [message])).who
  }
  const steps = [{ id: 'a', agent: 'codex', task: 'Change the deadline to Friday' }]
  expect(await ask({ mode: 'single', steps })).toMatchObject({ kind: 'agent', agent: 'codex' })
  // The same tagged message now goes to the assistant, so the plan outweighs the "@".
  expect(await ask({ mode: 'later' })).toEqual({ kind: 'assistant' })
})
