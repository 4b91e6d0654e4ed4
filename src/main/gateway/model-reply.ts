// Reads the replies of language models. The gateway may pass requests on to any server that speaks chat completions
// with tools, and the form of the replies differs. What is sent back to a model in the next request has a form that
// strict servers accept too.

import type { ChatMessage } from '../../shared/contract/assist.ts'
import { isRecord, list, record, text, trimmed } from '../../shared/untrusted.ts'
import { parseToolArgs } from './reply-json.ts'

export interface ModelReply {
  /** The text of the reply, without the model's thoughts. */
  said: string
  /** Why the model refuses to answer. Usually empty. */
  refusal: string
  calls: RequestedCall[]
  /** The model has thought or written so much that there may have been no room left for the answer. */
  mayHaveRunOut: boolean
  /** The reply as it has to stand in the next request, before the results of its calls. */
  message: ChatMessage
}

export type RequestedCall = { id: string; name: string } & ReturnType<typeof parseToolArgs>

/** Returns null when a completion contains no reply. `earlier` are the messages of the request. */
export function readModelReply(completion: unknown, earlier: readonly ChatMessage[] = []): ModelReply | null {
  const { message, finish_reason } = record(list(record(completion).choices)[0])
  if (!isRecord(message)) return null
  const content = wordsIn(message.content)
  const said = withoutThoughts(content)
  const thoughts = THOUGHT_FIELDS.filter((field) => trimmed(message[field]))
  const calls = callsIn(message.tool_calls, idsIn(earlier))
  return {
    said,
    refusal: text(message.refusal),
    calls,
    mayHaveRunOut: finish_reason === 'length' || thoughts.length > 0 || said !== content,
    message: {
      role: 'assistant',
      content: said || null,
      // Some servers expect the thoughts that led to a call in the next request, in the field that they came in.
      ...Object.fromEntries(thoughts.map((field) => [field, message[field]])),
      ...(calls.length > 0 && { tool_calls: calls.map(asSent) }),
    },
  }
}

const THOUGHT_FIELDS = ['reasoning_content', 'reasoning']
const THOUGHTS_BEGIN = '<think>'
const THOUGHTS_END = '</think>'

/**
 * Removes the thoughts that some servers leave in the text. Several servers leave out the tag before the thoughts, since
 * it was the end of the request, so that only the one after them arrives.
 */
function withoutThoughts(content: string): string {
  const end = content.indexOf(THOUGHTS_END)
  const before = end < 0 ? content : content.slice(0, end)
  const hasBegin = before.trimStart().startsWith(THOUGHTS_BEGIN)
  // An answer about such tags writes them as code, and one in JSON may quote them in its texts.
  const isAnswer = before.endsWith('`') || /^\s*(?:```\w*\s*)?\{/.test(before)
  const isUnopened = end >= 0 && !before.includes(THOUGHTS_BEGIN) && !isAnswer
  if (!hasBegin && !isUnopened) return content
  return end < 0 ? '' : content.slice(end + THOUGHTS_END.length)
}

/** Returns the text of a reply, whose content is either a text or a list of parts. Some parts may be thoughts. */
function wordsIn(content: unknown): string {
  if (!Array.isArray(content)) return text(content)
  return content
    .map(record)
    .filter(({ type }) => type === 'text')
    .map((part) => text(part.text))
    .join('')
}

function callsIn(sent: unknown, takenIds: Set<string>): RequestedCall[] {
  return list(sent).flatMap((call) => {
    const { id, function: wanted } = record(call)
    const { name, arguments: args } = record(wanted)
    if (!trimmed(name)) return []
    return { id: ownId(text(id), takenIds), name: trimmed(name), ...parseToolArgs(args) }
  })
}

function idsIn(messages: readonly ChatMessage[]): Set<string> {
  return new Set(messages.map(({ tool_call_id }) => text(tool_call_id)))
}

/**
 * Returns an id for a call that no other call has. Some servers number the calls of each reply from the start again, or
 * not at all, and the results would be mixed up.
 */
function ownId(given: string, taken: Set<string>): string {
  let id = given
  // Every server accepts an id of nine letters and digits.
  for (let number = taken.size; !id || taken.has(id); number++) id = `call${String(number).padStart(5, '0')}`
  taken.add(id)
  return id
}

function asSent(call: RequestedCall): Record<string, unknown> {
  const name = call.name.replace(/[^\w-]/g, '_').slice(0, 64)
  return {
    id: call.id,
    type: 'function',
    function: { name, arguments: JSON.stringify(call.ok ? call.args : {}) },
  }
}
