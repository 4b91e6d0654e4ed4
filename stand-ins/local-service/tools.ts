// The tool server of the local service, which uses JSON-RPC 2.0 as the Model Context Protocol does.

import { json, type Request, type Routes } from '../serving.ts'
import { callSkill, discoverSkills, listSkillTools, ServiceError } from './skills/all.ts'

const OWN_TOOLS = [
  {
    name: 'ombrel__discover',
    description: 'The installed skills that fit a query.',
    inputSchema: { type: 'object', properties: { query: { type: 'string' }, limit: { type: 'number' } } },
  },
  {
    name: 'ombrel__call',
    description: "Calls a tool of a skill; without tool_name it lists the skill's tools.",
    inputSchema: {
      type: 'object',
      properties: {
        skill_id: { type: 'string' },
        tool_name: { type: 'string' },
        arguments: { type: 'object' },
      },
      required: ['skill_id'],
    },
  },
]

export const toolRoutes: Routes = {
  'POST /mcp': async ({ fields }: Request) => {
    const { id, method, params } = fields as {
      id?: number
      method?: string
      params?: Record<string, unknown>
    }
    // A request without an id is a notification, which needs no answer.
    if (id === undefined) return { status: 202 }
    const result = await answer(method ?? '', params ?? {})
    return json({ jsonrpc: '2.0', id, ...result })
  },
}

async function answer(method: string, params: Record<string, unknown>) {
  switch (method) {
    case 'initialize': {
      const protocolVersion = params.protocolVersion ?? '2025-06-18'
      const serverInfo = { name: 'ombrel', version: '1.0.0' }
      return { result: { protocolVersion, capabilities: { tools: {} }, serverInfo } }
    }
    case 'ping':
      return { result: {} }
    case 'tools/list':
      return { result: { tools: [...OWN_TOOLS, ...listSkillTools()] } }
    case 'tools/call':
      return {
        result: await callTool(String(params.name), (params.arguments ?? {}) as Record<string, unknown>),
      }
    default:
      return { error: { code: -32601, message: `There is no method ${method}.` } }
  }
}

async function callTool(name: string, given: Record<string, unknown>) {
  try {
    const value = await run(name, given)
    return { content: [{ type: 'text', text: typeof value === 'string' ? value : JSON.stringify(value) }] }
  } catch (error) {
    const { message, errno } = error as NodeJS.ErrnoException
    // The real local service reports errors of the system in the form that Python gives them.
    const said = errno ? `[Errno ${Math.abs(errno)}] ${message}` : message
    const text = error instanceof ServiceError ? message : JSON.stringify({ error: said })
    return { content: [{ type: 'text', text }], isError: true }
  }
}

function run(name: string, given: Record<string, unknown>): Promise<unknown> {
  if (name === 'ombrel__discover') return discoverSkills(given.query as string, given.limit as number)
  if (name === 'ombrel__call') {
    const { skill_id, tool_name = '', arguments: rest = {} } = given
    return callSkill(String(skill_id), String(tool_name), rest as Record<string, unknown>)
  }
  const [skill = '', tool = ''] = name.split('__')
  return callSkill(skill, tool, given)
}
