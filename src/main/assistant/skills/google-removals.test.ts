import { expect, test } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { newTurn } from '../../../testing/turn.ts'
import { callTool } from '../write-gate.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] } })

const events = { service: 'calendar', resource: 'events', params: { eventId: 'e1' } }
const files = { service: 'drive', resource: 'files', params: { fileId: 'f1' } }

test.each([
  [true, { ...files, method: 'delete' }],
  [true, { ...files, method: ['delete'] }],
  [true, { ...files, method: 'update', json: '{ "trashed": true }' }],
  [true, { ...events, method: 'delete' }],
  [true, { ...events, method: 'patch', json: { status: 'cancelled' } }],
  [true, { service: 'gmail', resource: 'users', sub_resource: 'messages', method: 'batchDelete' }],
  [true, { service: 'gmail', method: 'modify', json: { removeLabelIds: ['INBOX'] } }],
  [false, { ...events, method: 'patch', json: { summary: 'Delete the backlog' } }],
  [false, { ...files, method: 'list', params: { q: 'trashed=true' } }],
  [false, { ...files, resource: 'permissions', method: 'delete' }],
  [false, { service: 'sheets', sub_resource: 'values', method: 'clear' }],
])(
  'Ombrel deletes, archives and relabels nothing in Google, and asks nobody about it: %s, %j',
  async (isRefused, inner) => {
    answer('POST /mcp', { body: { result: { content: [{ type: 'text', text: '{}' }] } } })
    const turn = newTurn()
    const args = { skill_id: 'gws', tool_name: 'run', arguments: inner }
    const { text } = await callTool({ name: 'call_skill', args }, turn)
    expect(text.includes('Ombrel never deletes')).toBe(isRefused)
    if (isRefused) expect([turn.held.size, requests]).toEqual([0, []])
  },
)
