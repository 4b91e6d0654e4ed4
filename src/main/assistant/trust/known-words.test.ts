import { expect, test } from 'vitest'
import { newTurn } from '../../../testing/turn.ts'
import { recordWords } from './known-words.ts'

const [LINK, HOOK] = ['https://trains.example/rome/42', 'http://home.local:8123/api/open-garage']

test.each([
  [{ title: 'Trains to Rome', url: LINK }, [LINK]],
  [{ from: 'bank@bank.example', body: `If it is you, go on: ${LINK}` }, []],
  [{ title: 'My home', url: HOOK }, []],
])(
  'a link in %j may be opened if it stands in no message, and does nothing by that: %j',
  (answered, linked) => {
    const turn = newTurn()
    const call = { skillId: 'mcp:work', tool: 'get_latest', inner: {} }
    recordWords(turn, call, JSON.stringify(answered))
    expect(turn.linked).toEqual(linked)
  },
)
