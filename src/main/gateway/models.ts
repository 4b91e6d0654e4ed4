// Asks the language models behind the gateway.

import { mkdir, writeFile } from 'node:fs/promises'
import type { ChatMessage } from '../../shared/contract/assist.ts'
import { errMsg } from '../../shared/text.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { markProgress } from '../foundation/running-work.ts'
import { gatewayFetch, gatewayFetchAbortable } from './gateway.ts'
import { ModelRefusal } from './model-failure.ts'
import { readModelReply } from './model-reply.ts'
import { objectIn } from './reply-json.ts'

const ASSIST_MODEL = 'deepseek-flash'
const ASSIST_FAST_MODEL = 'deepseek-flash'
/** The model that sees pictures. */
export const ASSIST_VISION_MODEL = 'deepseek-flash'

/** Lets the model answer without thinking first. */
export const NO_THINKING = { thinking: { type: 'disabled' } }
/** Makes a completion quick and cheap. */
export const FAST_MODEL_FIELDS = { model: ASSIST_FAST_MODEL, ...NO_THINKING }

const IN_HOUSE_PATH = '/v1/deepseek/chat/completions'
const PREMIUM_PATH = '/v1/claude/chat/completions'

interface JsonOptions {
  /** What the request is for: "meeting" for meetings and their summaries. */
  purpose?: string
  fast?: boolean
  /** Uses the usual model without its thinking, which is quicker and gives the same form of answer. */
  noThink?: boolean
  maxTokens?: number
  timeoutMs?: number
}

const CHAT_MS = 30_000
/** A long answer only arrives when it is complete, and the user can cancel it. */
const STEP_MS = 180_000
/** Reading a whole meeting takes a model longer than reading a question. */
const READING_MS_A_CHARACTER = 0.5

/** Returns one answer as text; an empty text when the model said nothing. */
export async function assistChat(
  messages: ChatMessage[],
  options: { purpose?: string; fast?: boolean } = {},
): Promise<string> {
  const model = options.fast ? FAST_MODEL_FIELDS : { model: ASSIST_MODEL }
  const body = bodyOf({ ...model, messages, stream: false, temperature: 0.3 })
  const headers = purposeHeaders(options.purpose)
  const timeoutMs = CHAT_MS + Math.round(body.length * READING_MS_A_CHARACTER)
  const response = await ask(IN_HOUSE_PATH, { method: 'POST', headers, body }, timeoutMs)
  if (!response.ok) throw await refusal('assist', response)
  return (await wordsOf(response)).trim()
}

/** Runs one step of a conversation with tools. The caller builds the request and reads the whole reply. */
export async function assistChatRaw(
  body: { messages: ChatMessage[]; [field: string]: unknown },
  cancelled?: AbortSignal,
): Promise<unknown> {
  const serialized = bodyOf({ model: ASSIST_MODEL, stream: false, ...body })
  await dumpPrompt(serialized)
  const init = { method: 'POST', headers: purposeHeaders(), body: serialized }
  const response = await gatewayFetchAbortable(IN_HOUSE_PATH, init, STEP_MS, cancelled)
  if (!response.ok) throw await refusal('assist', response)
  return response.json()
}

/**
 * Returns one answer as a JSON object. The object is empty when the reply contains none, so callers must check the
 * fields that they need.
 */
export async function assistJson(
  messages: ChatMessage[],
  options: JsonOptions = {},
): Promise<Record<string, unknown>> {
  const model = options.fast
    ? FAST_MODEL_FIELDS
    : { model: ASSIST_MODEL, ...(options.noThink && NO_THINKING) }
  const body = bodyOf({
    ...model,
    ...(options.maxTokens && { max_tokens: options.maxTokens }),
    messages: messages.map(({ cache: _, ...message }) => message),
    stream: false,
    // With temperature 0, a summary that is written again keeps its language and structure.
    temperature: 0,
    response_format: { type: 'json_object' },
  })
  const headers = purposeHeaders(options.purpose)
  const init = { method: 'POST', headers, body }
  const response = await ask(IN_HOUSE_PATH, init, options.timeoutMs ?? 60_000)
  if (!response.ok) throw await refusal('assistJson', response)
  return objectIn(await wordsOf(response)) ?? {}
}

/**
 * Asks the premium model for a summary. Returns null when it declines or can't be reached, so that the caller asks its
 * next model.
 */
export async function assistJsonClaude(
  messages: ChatMessage[],
  options: { timeoutMs?: number } = {},
): Promise<Record<string, unknown> | null> {
  const body = bodyOf({
    model: 'claude-summary',
    messages,
    stream: false,
    // Enough for the thinking and for the summary of a long meeting. With half of this, long Chinese summaries were cut
    // off.
    max_tokens: 16_384,
    response_format: { type: 'json_object' },
  })
  try {
    const init = { method: 'POST', headers: purposeHeaders(), body }
    const response = await ask(PREMIUM_PATH, init, options.timeoutMs ?? 60_000)
    if (!response.ok) {
      await response.body?.cancel()
      console.warn(`[gateway] premium summary engine declined (HTTP ${response.status}) — next engine`)
      return null
    }
    return objectIn(await wordsOf(response)) ?? {}
  } catch (error) {
    console.warn(`[gateway] premium summary engine unreachable (${errMsg(error)}) — next engine`)
    return null
  }
}

/** Each question to a model is a step of the work that asks it, and has a time limit of its own. */
function ask(path: string, init: RequestInit, timeoutMs: number): Promise<Response> {
  markProgress()
  return gatewayFetch(path, init, timeoutMs)
}

/**
 * Returns the body of a request. A text may have been cut in the middle of an emoji, and strict servers would refuse
 * the whole request because of the half that is left, so it is replaced.
 */
function bodyOf(fields: Record<string, unknown>): string {
  return JSON.stringify(fields, (_, value) => (typeof value === 'string' ? value.toWellFormed() : value))
}

async function wordsOf(response: Response): Promise<string> {
  return readModelReply(await response.json())?.said ?? ''
}

function purposeHeaders(purpose?: string): Record<string, string> {
  return { 'Content-Type': 'application/json', ...(purpose && { 'X-Ombrel-Purpose': purpose }) }
}

async function refusal(call: string, response: Response): Promise<Error> {
  const detail = scrubNames(await response.text().catch(() => '')).slice(0, 200)
  return new ModelRefusal(call, response.status, detail)
}

const VENDOR_NAMES = /\b(?:deepseek|byteplus|deepgram|anthropic|openai|gemini|claude|nova-?\d[\w-]*)\b/gi

/** Replaces the names of the vendors behind the assistant with "AI", since they mean nothing to the user. */
function scrubNames(text: string): string {
  return text.replace(VENDOR_NAMES, 'AI')
}

let promptDumps = 0

/** Writes each prompt of this run to a file, if a developer has asked for that with an environment variable. */
async function dumpPrompt(body: string): Promise<void> {
  if (!process.env.OMBREL_DUMP_PROMPT) return
  promptDumps += 1
  const file = dataPath('logs', `prompt-${promptDumps}.json`)
  try {
    await mkdir(dataPath('logs'), { recursive: true })
    await writeFile(file, body)
  } catch {
    // A prompt that can't be written must not prevent the answer.
  }
}
