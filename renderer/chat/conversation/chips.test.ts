import { expect, test } from 'vitest'
import { installFakeCore } from '../../testing/fake-core.ts'

installFakeCore({})
const { readChip } = await import('./chips.tsx')

test.each([
  ['Remind me tomorrow', { label: 'Remind me tomorrow' }],
  ['[act_ok:ab.cd] Go ahead', { label: 'Go ahead', action: 'act_ok', argument: 'ab.cd' }],
  ['[connect:n8n] Connect n8n', { label: 'Connect n8n', action: 'connect', argument: 'n8n' }],
  ['[loop_done:x2] Done', { label: 'Done', action: 'loop_done', argument: 'x2' }],
  ['[connect:mcp:büro] Open', { label: 'Open', action: 'connect', argument: 'mcp:büro' }],
  ['[setup:start] Set up', { label: 'Set up', action: 'setup', argument: 'start' }],
  ['[reconnect] Again', { label: 'Again', action: 'reconnect' }],
  ['[use_bundled] Show more', { label: '[use_bundled] Show more' }],
  ['[1] is what I mean', { label: '[1] is what I mean' }],
])('a suggested answer is shown without the action in brackets at its beginning: %s', (text, chip) => {
  expect(readChip(text)).toEqual(chip)
})
