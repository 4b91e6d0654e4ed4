// Calls the tools of the local service, for Ombrel's own work and for the assistant.

import { desktop } from '../../platform/desktop.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { isRecord, parsedJson, texts } from '../../shared/untrusted.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { createHook } from '../foundation/hook.ts'
import {
  AnswerLost,
  assureAccount,
  localServiceFetch,
  serviceOffline,
  TOOLS,
  wasAnswerLost,
} from './local-service.ts'

/** The answer of the tool server. Which fields it has depends on the method. */
interface ToolReply {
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

/** Emitted when the assistant has used a skill successfully. */
export const skillUsed = createHook<[skillId: string]>()

let nextId = 1

const LISTING_MS = 10_000

/** Returns the names of the tools that the local service offers itself. */
export async function mcpListTools(): Promise<string[]> {
  const names: string[] = []
  let cursor: string | undefined
  for (let page = 0; page < MOST_PAGES; page++) {
    const result = await rpc('tools/list', cursor ? { cursor } : {}, LISTING_MS)
    for (const { name } of result?.tools ?? []) if (name && typeof name === 'string') names.push(name)
    cursor = result?.nextCursor
    if (!cursor) break
  }
  return names
}

/** Calls one tool for the assistant. */
export async function mcpToolCall(
  name: string,
  args: Record<string, unknown>,
  timeoutMs = 30_000,
): Promise<{ text: string; isError: boolean }> {
  const answer = await sendToolCall(name, args, timeoutMs)
  if (name === 'ombrel__call' && !answer.isError && typeof args.skill_id === 'string' && args.tool_name) {
    skillUsed.emit(args.skill_id)
  }
  return { text: answer.texts.join('\n').trim() || '(empty result)', isError: answer.isError }
}

/**
 * Calls a tool. An error that the tool reports is returned as its answer. Throws only when the call didn't get through.
 */
export async function sendToolCall(
  name: string,
  args: Record<string, unknown>,
  timeoutMs: number,
): Promise<{ texts: string[]; isError: boolean }> {
  const label = name === 'ombrel__call' ? `${name} ${args.skill_id ?? '?'}/${args.tool_name ?? '?'}` : name
  const startedAt = Date.now()
  let result: ToolResult | undefined
  try {
    result = await rpc('tools/call', { name, arguments: args }, timeoutMs)
  } catch (error) {
    const kind = hasTimedOut(error) ? 'timeout' : 'transport error'
    console.warn(`[tools] ${label} ${kind} after ${Date.now() - startedAt} ms (limit ${timeoutMs})`)
    throw error
  }
  const isError = Boolean(result?.isError)
  console.log(`[tools] ${label} ${isError ? 'skill error' : 'ok'} in ${Date.now() - startedAt} ms`)
  const blocks = (result?.content ?? []).filter(({ type }) => type === 'text')
  return { texts: texts(blocks.map(({ text }) => text)), isError }
}

async function rpc(
  method: string,
  params: Record<string, unknown>,
  timeoutMs: number,
): Promise<ToolResult | undefined> {
  await assureAccount()
  const signal = AbortSignal.timeout(timeoutMs)
  const lost = () => {
    const cause = new AnswerLost(method)
    return signal.aborted ? new ErrorForUser(TIMED_OUT, { cause }) : serviceOffline(cause)
  }
  const response = await localServiceFetch(TOOLS, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      // With this, the log of the local service tells Ombrel from other programs that use its tools.
      'X-Ombrel-Client': `ombrel-app/${desktop.application.version}`,
    },
    body: JSON.stringify({ jsonrpc: '2.0', id: nextId++, method, params }),
    signal,
  }).catch((cause) => {
    throw signal.aborted || wasAnswerLost(cause) ? lost() : serviceOffline(cause)
  })
  const answer = await response.text().catch(() => {
    throw lost()
  })
  if (!response.ok) {
    const detail = answer.slice(0, 200)
    const problem = `daemon MCP HTTP ${response.status}${detail && `: ${detail}`}`
    // The local service may have carried out the call and failed only at the answer.
    throw response.status < 500 ? new Error(problem) : new AnswerLost(problem)
  }
  const { result, error } = replyIn(answer)
  if (error) throw new Error(error.message || `daemon MCP error ${error.code}`)
  return result
}

const TIMED_OUT: Texts = {
  en: "Ombrel's background service timed out — try again in a moment.",
  zh: 'Ombrel 的后台服务没有及时回应——过一会儿再试。',
}

/** Whether a call has failed because it took too long. */
export function hasTimedOut(error: unknown): boolean {
  return error instanceof ErrorForUser && error.texts === TIMED_OUT
}

function replyIn(answer: string): ToolReply {
  const reply = parsedJson(answer)
  if (!isRecord(reply)) throw new AnswerLost('daemon MCP answer unreadable')
  return reply
}
