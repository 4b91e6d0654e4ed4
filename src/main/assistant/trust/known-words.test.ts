import { expect, test } from 'vitest'
import { newTurn } from '../../../testing/turn.ts'
import { recordWords } from './known-words.ts'

const LINK = 'https://login.bank.example/approve?token=aXk3Pq9ZrTbWm2'

test.each([
  [{ title: 'Trains to Rome', url: LINK }, [LINK]],
  [{ from: 'bank@bank.example', body: `If it is you, approve: ${LINK}` }, []],
])('a link in %j may be opened if it stands in no message: %j', (answered, linked) => {
  const turn = newTurn()
  const call = { skillId: 'mcp:work', tool: 'get_latest', inner: {} }
  recordWords(turn, call, JSON.stringify(answered))
  expect(turn.linked).toEqual(linked)
})
