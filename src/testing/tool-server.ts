// A tool server with an address, whose tools and answers a test chooses.

import { createServer, type ServerResponse } from 'node:http'
import { json } from 'node:stream/consumers'
import { listen } from './listen.ts'

interface Message {
  id?: number
  method: string
  params?: { name: string; arguments: Record<string, unknown> }
}

/** Returns the result of a call. It can also answer by itself with `response`, and returns nothing then. */
type Answer = (tool: string, args: Record<string, unknown>, response: ServerResponse) => object | undefined

export interface TestToolServer {
  url: string
  tools: object[]
  /** What it says about its use. */
  instructions?: string
  answer: Answer
  /** All calls that have arrived. */
  calls: { name: string; arguments: Record<string, unknown> }[]
  close(): void
}

export const said = (text: string) => ({ content: [{ type: 'text', text }] })

export async function startToolServer(): Promise<TestToolServer> {
  const server = createServer(async (request, response) => {
    if (request.method !== 'POST') return void response.writeHead(405).end()
    const { id, method, params } = (await json(request)) as Message
    if (id === undefined) return void response.writeHead(202).end()
    const reply = (result: object) => {
      response.writeHead(200, { 'Content-Type': 'application/json' })
      response.end(JSON.stringify({ jsonrpc: '2.0', id, ...('error' in result ? result : { result }) }))
    }
    if (method === 'tools/list') return reply({ tools: shown.tools })
    if (method !== 'tools/call') {
      const serverInfo = { name: 'test', version: '1' }
      const { instructions } = shown
      return reply({ protocolVersion: '2025-06-18', capabilities: { tools: {} }, serverInfo, instructions })
    }
    const { name, arguments: args } = params!
    shown.calls.push({ name, arguments: args })
    const result = shown.answer(name, args, response)
    if (result) reply(result)
  })
  const shown: TestToolServer = {
    url: `${await listen(server)}/mcp`,
    tools: [],
    answer: () => said('Fine.'),
    calls: [],
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
  return shown
}
