/*
 * Feeds texts of suggested answers through offeredChips and checks which chips come out, without
 * drawing any button.
 */
import { expect, test } from 'vitest'
import { installFakeCore } from '../testing/fake-core.ts'

// Static imports run before any statement, so chips.tsx is loaded by the awaited import below,
// once the fake core is in place.
installFakeCore({})
const { offeredChips } = await import('./chips.tsx')

// "[1]" stays in the label because an action takes letters and underscores, not digits.
test.each([
  ['Remind me tomorrow', { label: 'Remind me tomorrow' }],
  ['[act_ok:ab.cd] Go ahead', { label: 'Go ahead', action: 'act_ok', argument: 'ab.cd' }],
  ['[connect:n8n] Connect n8n', { label: 'Connect n8n', action: 'connect', argument: 'n8n' }],
  ['[loop_done:x2] Done', { label: 'Done', action: 'loop_done', argument: 'x2' }],
  ['[connect:mcp:büro] Open', { label: 'Open', action: 'connect', argument: 'mcp:büro' }],
  ['[1] is what I mean', { label: '[1] is what I mean' }],
])('a suggested answer is shown without the action in brackets at its beginning: %s', (text, chip) => {
  expect(offeredChips([text])).toEqual([chip])
})

test('suggestions to set up Google are left out, because no screen for that exists yet', () => {
  expect(offeredChips(['[setup:start] Set up', '[connect:gws] Connect Google', '[reconnect] Again'])).toEqual(
    [],
  )
})
