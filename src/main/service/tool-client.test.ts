/*
 * Runs tool calls over HTTP against answers that each test sets, and reads back the requests that
 * arrived. The tests cover what a caller gets from a reply, when a listing stops, and how a call
 * finds a service that has moved. The last one separates calls that may have been carried out from
 * calls that never arrived.
 */
import { rmSync } from 'node:fs'
import { expect, test } from 'vitest'
import { SERVICE_STATES } from '../../shared/service-state.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import {
  answer,
  programsUrl,
  requests,
  useLocalPrograms,
  writeEndpoint,
} from '../../testing/local-programs.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { checkLocalService, wasAnswerLost } from './local-service.ts'
import { mcpListTools, mcpToolCall, skillUsed } from './tool-client.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()

const call = { skill_id: 'maps', tool_name: 'route' }
const reply = (content: unknown[], isError?: boolean) => ({ body: { result: { content, isError } } })

test('the texts in the answer of a tool are returned, and each successful use of a skill is reported', async () => {
  const used: string[] = []
  const forget = skillUsed.on((id) => used.push(id))
  answer(
    'POST /mcp',
    reply([{ type: 'text', text: 'left ' }, { type: 'image' }, { type: 'text', text: 'right\n' }]),
    reply([{ type: 'text', text: 'no way' }], true),
    reply([]),
  )
  // The image is dropped and the texts are joined with a line break. Only the ends of the whole
  // are trimmed, so the space after "left" stays.
  expect(await mcpToolCall('ombrel__call', call)).toEqual({ text: 'left \nright', isError: false })
  expect(requests[0]!.headers).toMatchObject({
    authorization: 'Bearer service-token',
    'x-ombrel-client': 'ombrel-app/1.2.3',
  })
  expect(await mcpToolCall('ombrel__call', call)).toEqual({ text: 'no way', isError: true })
  expect(await mcpToolCall('ombrel__discover', {})).toEqual({ text: '(empty result)', isError: false })
  // Of the three calls, the second failed and the third used another tool, so neither is reported.
  expect(used).toEqual(['maps'])
  forget()
})

test('the tools are listed page by page, up to a limit', async () => {
  answer('POST /mcp', ({ body }) => {
    const page = Number(JSON.parse(body).params.cursor ?? 1)
    return {
      body: { result: { tools: [{ name: `t${page}` }, { name: '' }, {}], nextCursor: `${page + 1}` } },
    }
  })
  // Each page names a next one, so only the limit of 20 pages ends the listing. Entries with an
  // empty or missing name are left out.
  expect(await mcpListTools()).toEqual(Array.from({ length: 20 }, (_, n) => `t${n + 1}`))
  answer('POST /mcp', { body: { result: { tools: [{ name: 'only' }], nextCursor: '' } } })
  expect(await mcpListTools()).toEqual(['only'])
})

test('a local service that has restarted is found at the address in its endpoint file', async () => {
  answer('POST /mcp', reply([]))
  await mcpToolCall('a', {})
  writeEndpoint(`${programsUrl}/tools`, 'newer')
  answer('POST /mcp', { status: 401 })
  answer('POST /tools', ({ headers }) =>
    headers.authorization === 'Bearer newer' ? reply([]) : { status: 401 },
  )
  // This succeeds only if the call reaches the new path with the new token, as the old address now
  // answers 401.
  expect((await mcpToolCall('a', {})).isError).toBe(false)

  answer('POST /tools', { status: 401 })
  await expect(mcpToolCall('a', {})).rejects.toThrow(/^daemon MCP HTTP 401$/)
})

test('a local service that does not answer is told apart from a tool that fails', async () => {
  await checkLocalService()
  answer('POST /mcp', () => new Promise(() => {}))
  requests.length = 0
  await expect(mcpToolCall('a', {}, 50)).rejects.toThrow("Ombrel's background service timed out")
  // A call that timed out must not be sent again, since the tool could then run twice.
  expect(requests).toHaveLength(1)

  // The local service may have done what it was asked for.
  for (const lost of [{ cuts: true }, { status: 500 }, { body: '{"result":{"cont' }]) {
    answer('POST /mcp', lost)
    requests.length = 0
    await expect(mcpToolCall('a', {})).rejects.toSatisfy(wasAnswerLost)
    expect(requests).toHaveLength(1)
  }

  // Nothing is expected to listen on this port, so the request can't arrive and the service counts
  // as offline rather than its answer as lost.
  writeEndpoint('http://127.0.0.1:1/mcp')
  answer('POST /mcp', { status: 401 })
  await expect(mcpToolCall('a', {})).rejects.toThrow(SERVICE_STATES.offline.en)

  rmSync(dataPath('daemon.endpoint.json'))
  await expect(mcpToolCall('a', {})).rejects.toThrow(SERVICE_STATES.offline.en)
})
