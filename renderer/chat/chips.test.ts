import { expect, test } from 'vitest'
import { installFakeCore } from '../testing/fake-core.ts'

installFakeCore({})
const { offeredChips } = await import('./chips.tsx')

test.each([
  ['Remind me tomorrow', { label: 'Remind me tomorrow' }],
  ['[act_ok:ab.cd] Go ahead', { label: 'Go ahead', action: 'act_ok', argument: 'ab.cd' }],
  ['[loop_done:x2] Done', { label: 'Done', action: 'loop_done', argument: 'x2' }],
  ['[1] is what I mean', { label: '[1] is what I mean' }],
])('%s is offered', (text, chip) => {
  expect(offeredChips([text])).toEqual([chip])
})

test('what leads nowhere yet is left out', () => {
  expect(offeredChips(['[connect:n8n] Connect n8n', '[setup:start] Set up', '[reconnect] Again'])).toEqual([])
})
