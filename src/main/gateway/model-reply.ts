// Any server may stand behind the gateway that speaks chat completions with tools. Whatever form its replies have, they are
// read here for all who ask a model, and what goes back to it of them is what a strict one accepts.

import type { ChatMessage } from '../../shared/contract/assistant.ts'
import { isRecord, list, record, text, trimmed } from '../../shared/untrusted.ts'
import { parseToolArgs } from './reply-json.ts'

export interface ModelReply {
  /** Its words without its thoughts. */
  said: string
  /** Why it answers nothing; mostly empty. */
  refusal: string
  calls: RequestedCall[]
  /** The model thought or wrote for so long that nothing may have been left for the answer. */
  mayHaveRunOut: boolean
  /** For the next request, where the answers to its calls follow it. */
  message: ChatMessage
}

export type RequestedCall = { id: string; name: string } & ReturnType<typeof parseToolArgs>

/** Null when a completion holds no reply. `earlier` are the messages that the request had. */
export function readModelReply(completion: unknown, earlier: readonly ChatMessage[] = []): ModelReply | null {
  const { message, finish_reason } = record(list(record(completion).choices)[0])
  if (!isRecord(message)) return null
  const content = wordsIn(message.content)
  const said = content.replace(THOUGHTS, '')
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
      // A server that lets its model think wants to see the thoughts behind a call again, under the name that it gave them.
      ...Object.fromEntries(thoughts.map((field) => [field, message[field]])),
      ...(calls.length > 0 && { tool_calls: calls.map(asSent) }),
    },
  }
}

const THOUGHT_FIELDS = ['reasoning_content', 'reasoning']
/** Thoughts that the server has left in the words. */
const THOUGHTS = /^\s*<think>[\s\S]*?(?:<\/think>|$)/

/** A reply's content is one text, or a list of parts, of which some may be thoughts. */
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

/** Some servers number the calls of each reply anew, or not at all; the answers would be mixed up. */
function ownId(given: string, taken: Set<string>): string {
  let id = given
  // Nine letters and digits are an id for every server.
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
