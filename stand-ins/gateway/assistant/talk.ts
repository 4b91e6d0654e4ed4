import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { languageFor } from '../answers/speech.ts'

// Reads what the assistant's application sends: what the user asked last, what was known then, and what tools have answered.

export interface Message {
  role: string
  content: string | null | { type: string; text?: string; image_url?: { url: string } }[]
  tool_calls?: { id: string; function: { name: string; arguments: string } }[]
  tool_call_id?: string
}

export interface ToolCall {
  name: string
  args: Record<string, unknown>
}

export interface Attached {
  name: string
  /** Null for what can't be read. */
  text: string | null
  /** Only its beginning is shown. */
  isCut: boolean
}

export interface Talk {
  question: string
  /** A scheduled task is due, and nobody is there. */
  isTask: boolean
  /** What was said before: the user's words and the assistant's, oldest first. */
  before: { role: string; text: string }[]
  /** What the application adds to the question. */
  context: string
  /** The files in view. */
  files: Attached[]
  /** Whether they came with the question. */
  hasFiles: boolean
  language: InterfaceLanguage
  /** Whether one came with the question. */
  hasPicture: boolean
  /** Whether one is in view, whenever it came. */
  seesPicture: boolean
  /** What is written in it. */
  pictureText: string
  /** The calls made for this question, with what they brought. */
  calls: (ToolCall & { result: string })[]
  tools: string[]
}

const ADDED = "[Context from Ombrel's own system"
const STAMP = /^\[sent [^\]]*\] /
/** What a scheduled task is to do is its question. */
const TASK = /^Scheduled task ".*" fired at .*?:\d\d: ([\s\S]*?)\n\n(?:NOTE: |\(If the instruction)/
const ATTACHED = /\n\n\[Attached (?:document|file): [\s\S]*$/

export function readTalk(
  messages: Message[],
  tools: { function?: { name?: string } }[],
  pictureText: string,
): Talk {
  const isQuestion = (message: Message) => message.role === 'user' && !textOf(message).startsWith(ADDED)
  const at = messages.findLastIndex(isQuestion)
  const asked = messages[at]
  const after = messages.slice(at + 1)
  const words = asked ? textOf(asked).replace(STAMP, '').replace(ATTACHED, '').trim() : ''
  const [, task] = TASK.exec(words) ?? []
  const question = task ?? words
  const context = after
    .filter(({ role }) => role === 'user')
    .map(textOf)
    .join('\n\n')
  const results = new Map(after.flatMap((one) => (one.tool_call_id ? [[one.tool_call_id, textOf(one)]] : [])))
  return {
    question,
    isTask: task !== undefined,
    before: messages
      .slice(0, Math.max(at, 0))
      .filter(({ role }) => role !== 'system')
      .map((message) => ({ role: message.role, text: textOf(message).replace(STAMP, '') })),
    context,
    files:
      messages
        .filter(isQuestion)
        .map(filesIn)
        .findLast(({ length }) => length > 0) ?? [],
    hasFiles: asked !== undefined && filesIn(asked).length > 0,
    language: /Reply language for this turn: (?:Chinese|Cantonese)/.test(context)
      ? 'zh'
      : languageFor(question),
    hasPicture: asked !== undefined && hasPicture(asked),
    seesPicture: messages.some(hasPicture),
    pictureText,
    calls: after.flatMap(({ tool_calls = [] }) =>
      tool_calls.map(({ id, function: { name, arguments: args } }) => ({
        name,
        args: JSON.parse(args || '{}'),
        result: results.get(id) ?? '',
      })),
    ),
    tools: tools.map((tool) => tool.function?.name ?? ''),
  }
}

const FILE =
  /^\[Attached (?:document|file): (.*?) \([\d.]+ [KM]B(?:(; showing)[^\n]*)?\)(?:\]\n(`{3,})\n([\s\S]*?)\n(?:…\[truncated\]\n)?\3$| — .*\]$)/gm

function filesIn(message: Message): Attached[] {
  const [attached = ''] = ATTACHED.exec(textOf(message)) ?? []
  return [...attached.matchAll(FILE)].map(([, name, cut, , text]) => ({
    name: name!,
    text: text ?? null,
    isCut: cut !== undefined,
  }))
}

function hasPicture({ content }: Message): boolean {
  return Array.isArray(content) && content.some(({ type }) => type === 'image_url')
}

export function textOf({ content }: Message): string {
  if (typeof content === 'string') return content
  return (content ?? []).map((part) => part.text ?? '').join('\n')
}
