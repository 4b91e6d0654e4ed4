import { expect, test } from 'vitest'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { agentTurn, useAgents } from '../../../testing/agent-turn.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { useLocalPrograms } from '../../../testing/local-programs.ts'
import { chooseWho } from './choose-who.ts'

useFreshHome()
useLocalPrograms()
useAgents()

test('a "yes" goes to the assistant that has asked, though a scheduled task has reported since', async () => {
  const yes: BotMessage = { role: 'user', content: 'Yes', ts: 5, chosen: { mode: 'agent' } }
  const reminder: BotMessage[] = [
    { role: 'system', content: '⏰ Tea', ts: 3 },
    { role: 'assistant', content: 'Time for tea.', ts: 4 },
  ]
  const answeredBy = async (question: BotMessage) => {
    const history = [question, ...reminder, yes]
    return (await chooseWho({ ...agentTurn(), asked: 'Yes' }, yes, history)).who.kind
  }
  const question: BotMessage = { role: 'assistant', content: 'Shall I send it?', ts: 2 }
  expect(await answeredBy({ ...question, asksGoAhead: true })).toBe('assistant')
  expect(await answeredBy(question)).toBe('agent')
})
