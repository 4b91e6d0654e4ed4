// The assistant's way to the local service's tools. It names itself, so that the service's log tells the assistant from
// the outside programs that use the same tools.

import { desktop } from '../../platform/desktop.ts'
import { SERVICE_OFFLINE } from '../../shared/service-state.ts'
import { errMsg } from '../../shared/text.ts'
import { isRecord, parsedJson } from '../../shared/untrusted.ts'
import { createHook } from '../foundation/hook.ts'
import { readEndpointFile } from './endpoint-file.ts'
import { assureAccount } from './local-service.ts'

interface ToolEndpoint {
  url: string
  token: string
}

/** What the tool server answers; which fields are there depends on the method. */
export interface ToolReply {
  result?: ToolResult
  error?: { code?: number; message?: string }
}

interface ToolResult {
  content?: { type: string; text?: unknown }[]
  isError?: boolean
  tools?: { name?: unknown }[]
  nextCursor?: string
}

const MOST_PAGES = 20

/** The assistant used this skill with success. */
export const skillUsed = createHook<[skillId: string]>()

let endpoint: ToolEndpoint | null = null
let nextId = 1

/** The names of the tools that the local service offers by itself. */
export async function mcpListTools(timeoutMs = 10_000): Promise<string[]> {
  const names: string[] = []
  let cursor: string | undefined
  for (let page = 0; page < MOST_PAGES; page++) {
    const result = await rpc('tools/list', cursor ? { cursor } : {}, timeoutMs)
    for (const { name } of result?.tools ?? []) if (name && typeof name === 'string') names.push(name)
    cursor = result?.nextCursor
    if (!cursor) break
  }
  return names
}

/** Calls one tool. What a skill reports as an error is a result; only a call that did not arrive throws. */
export async function mcpToolCall(
  name: string,
  args: Record<string, unknown>,
  timeoutMs = 30_000,
): Promise<{ text: string; isError: boolean }> {
  const isSkill = name === 'ombrel__call'
  const label = isSkill ? `${name} ${args.skill_id ?? '?'}/${args.tool_name ?? '?'}` : name
  const startedAt = Date.now()
  let result: ToolResult | undefined
  try {
    result = await rpc('tools/call', { name, arguments: args }, timeoutMs)
  } catch (error) {
    const kind = /timed out|timeout/i.test(errMsg(error)) ? 'timeout' : 'transport error'
    console.warn(`[bot] tool ${label} ${kind} after ${Date.now() - startedAt} ms (limit ${timeoutMs})`)
    throw error
  }
  const texts = (result?.content ?? []).filter(
    ({ type, text }) => type === 'text' && typeof text === 'string',
  )
  const text = texts
    .map((block) => block.text)
    .join('\n')
    .trim()
  const isError = Boolean(result?.isError)
  console.log(`[bot] tool ${label} ${isError ? 'skill error' : 'ok'} in ${Date.now() - startedAt} ms`)
  if (isSkill && !isError && typeof args.skill_id === 'string' && args.tool_name) {
    skillUsed.emit(args.skill_id)
  }
  return { text: text || '(empty result)', isError }
}

async function rpc(
  method: string,
  params: Record<string, unknown>,
  timeoutMs: number,
  retry = true,
): Promise<ToolResult | undefined> {
  await assureAccount()
  const { url, token } = await resolveEndpoint()
  let response: Response
  let answer: string
  try {
    response = await fetch(url, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        Authorization: `Bearer ${token}`,
        'X-Ombrel-Client': `ombrel-app/${desktop.application.version}`,
      },
      body: JSON.stringify({ jsonrpc: '2.0', id: nextId++, method, params }),
      signal: AbortSignal.timeout(timeoutMs),
    })
    answer = await response.text()
  } catch (error) {
    // A second request is only sent when nobody had the first: it may be a mail.
    if (!wasRefused(error)) throw new AnswerLost(isTimeout(error) ? TIMED_OUT : SERVICE_OFFLINE)
    if (!retry) throw new Error(SERVICE_OFFLINE)
    await resolveEndpoint(true)
    return rpc(method, params, timeoutMs, false)
  }
  if (response.status === 401 && retry) {
    await resolveEndpoint(true)
    return rpc(method, params, timeoutMs, false)
  }
  if (!response.ok) {
    const detail = answer.slice(0, 200)
    const problem = `daemon MCP HTTP ${response.status}${detail && `: ${detail}`}`
    // It may have stumbled over the answer only.
    throw response.status < 500 ? new Error(problem) : new AnswerLost(problem)
  }
  const { result, error } = replyIn(answer)
  if (error) throw new Error(error.message || `daemon MCP error ${error.code}`)
  return result
}

function replyIn(answer: string): ToolReply {
  const reply = parsedJson(answer)
  if (!isRecord(reply)) throw new AnswerLost('daemon MCP answer unreadable')
  return reply
}

/** The service may have carried out what it was asked for, and its answer did not arrive. */
export class AnswerLost extends Error {}

const TIMED_OUT = "Ombrel's background service timed out — try again in a moment."

const isTimeout = (error: unknown) => error instanceof Error && /^(Timeout|Abort)Error$/.test(error.name)

function wasRefused(error: unknown): boolean {
  const { cause } = error as { cause?: { code?: unknown } }
  return cause?.code === 'ECONNREFUSED'
}

async function resolveEndpoint(force = false): Promise<ToolEndpoint> {
  if (endpoint && !force) return endpoint
  const { url, token } = await readEndpointFile().catch(() => {
    throw new Error(SERVICE_OFFLINE)
  })
  if (!url || !token) throw new Error('Ombrel backend endpoint file is missing http.url / http.token')
  endpoint = { url, token }
  return endpoint
}
