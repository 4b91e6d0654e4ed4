import { mkdir, writeFile } from 'node:fs/promises'
import type { ChatMessage } from '../../shared/contract/assistant.ts'
import { errMsg } from '../../shared/text.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { gatewayFetch, gatewayFetchAbortable } from './gateway.ts'
import { readModelReply } from './model-reply.ts'
import { objectIn } from './reply-json.ts'

const ASSIST_MODEL = 'deepseek-flash'
const ASSIST_FAST_MODEL = 'deepseek-flash'
/** The model that sees pictures. */
export const ASSIST_VISION_MODEL = 'deepseek-flash'

/** The model does not think before it answers. */
export const NO_THINKING = { thinking: { type: 'disabled' } }
/** What makes a completion quick and cheap. */
export const FAST_MODEL_FIELDS = { model: ASSIST_FAST_MODEL, ...NO_THINKING }

const IN_HOUSE_PATH = '/v1/deepseek/chat/completions'
const PREMIUM_PATH = '/v1/claude/chat/completions'

interface JsonOptions {
  /** What the work is for; "meeting" for meetings and their minutes. */
  purpose?: string
  fast?: boolean
  /** The usual model without its thinking: quicker, in the same shape. */
  noThink?: boolean
  maxTokens?: number
  timeoutMs?: number
}

const CHAT_MS = 30_000
/** A long answer comes all at once at its end, and whoever waits for it can stop it. */
const STEP_MS = 180_000
/** Reading a whole meeting takes a model longer than reading a question. */
const READING_MS_A_CHARACTER = 0.5

/** One answer as text; empty when the model said nothing. */
export async function assistChat(
  messages: ChatMessage[],
  options: { purpose?: string; fast?: boolean } = {},
): Promise<string> {
  const model = options.fast ? FAST_MODEL_FIELDS : { model: ASSIST_MODEL }
  const body = bodyOf({ ...model, messages, stream: false, temperature: 0.3 })
  const headers = purposeHeaders(options.purpose)
  const timeoutMs = CHAT_MS + Math.round(body.length * READING_MS_A_CHARACTER)
  const response = await gatewayFetch(IN_HOUSE_PATH, { method: 'POST', headers, body }, timeoutMs)
  if (!response.ok) throw await refusal('assist', response)
  return (await wordsOf(response)).trim()
}

/** One step of a conversation with tools: the caller builds the body and reads the whole reply. */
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

/** One answer as a JSON object; empty when the reply holds none, so callers check the fields they need. */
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
    // A summary that is written again keeps its language and shape.
    temperature: 0,
    response_format: { type: 'json_object' },
  })
  const headers = purposeHeaders(options.purpose)
  const init = { method: 'POST', headers, body }
  const response = await gatewayFetch(IN_HOUSE_PATH, init, options.timeoutMs ?? 60_000)
  if (!response.ok) throw await refusal('assistJson', response)
  return objectIn(await wordsOf(response)) ?? {}
}

/** The premium engine for minutes. It may decline: null sends the caller to its next engine. */
export async function assistJsonClaude(
  messages: ChatMessage[],
  options: { timeoutMs?: number } = {},
): Promise<Record<string, unknown> | null> {
  const body = bodyOf({
    model: 'claude-summary',
    messages,
    stream: false,
    // Room for the thinking and the minutes of a long meeting: half of it cut long Chinese ones off.
    max_tokens: 16_384,
    response_format: { type: 'json_object' },
  })
  try {
    const init = { method: 'POST', headers: purposeHeaders(), body }
    const response = await gatewayFetch(PREMIUM_PATH, init, options.timeoutMs ?? 60_000)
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

/** The body of a request. Half an emoji, where a text was cut, would have strict servers refuse all of it. */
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
  return new Error(`${call} HTTP ${response.status}${detail && `: ${detail}`}`)
}

const VENDOR_NAMES = /\b(?:deepseek|byteplus|deepgram|anthropic|openai|gemini|claude|nova-?\d[\w-]*)\b/gi

/** Which vendors stand behind the assistant is no matter of the user's: their names become "AI". */
function scrubNames(text: string): string {
  return text.replace(VENDOR_NAMES, 'AI')
}

let promptDumps = 0

/** Keeps the prompts of a run for the developer who asked for them in the environment. */
async function dumpPrompt(body: string): Promise<void> {
  if (!process.env.OMBREL_DUMP_PROMPT) return
  promptDumps += 1
  const file = dataPath('logs', `prompt-${promptDumps}.json`)
  try {
    await mkdir(dataPath('logs'), { recursive: true })
    await writeFile(file, body)
  } catch {
    // The answer matters more than its record.
  }
}
