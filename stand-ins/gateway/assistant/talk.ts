// Reads the request that the application sends to the assistant's model: the user's last question, what the application has
// added to it, and the results of tools.

import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { languageFor } from '../answers/speech.ts'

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
  /** The text of the file; null if it can't be read. */
  text: string | null
  /** The text is only the beginning of the file. */
  isCut: boolean
}

export interface Talk {
  question: string
  /** The question is the instruction of a scheduled task that is due, and the user may be away. */
  isTask: boolean
  /** The earlier messages of the user and the assistant, oldest first. */
  before: { role: string; text: string }[]
  /** What the application has added to the question. */
  context: string
  /** The files that were attached last. */
  files: Attached[]
  /** Whether the files were attached to this question. */
  hasFiles: boolean
  language: InterfaceLanguage
  /** Whether a picture was attached to this question. */
  hasPicture: boolean
  /** Whether the request contains a picture, perhaps from an earlier message. */
  seesPicture: boolean
  /** The text in the newest picture. */
  pictureText: string
  /** The tools that were called for this question, with their results. */
  calls: (ToolCall & { result: string })[]
  tools: string[]
}

/** The user has only answered which meeting they mean, so their question is the one before. */
const PICKED = 'the user picked it from the options just offered'
const ADDED = "[Context from Ombrel's own system"
const STAMP = /^\[sent [^\]]*\] /
/** Finds the instruction of a scheduled task in the message that the application sends when the task is due. */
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
  const context = after
    .filter(({ role }) => role === 'user')
    .map(textOf)
    .join('\n\n')
  const before = messages
    .slice(0, Math.max(at, 0))
    .filter(({ role }) => role !== 'system')
    .map((message) => ({ role: message.role, text: textOf(message).replace(STAMP, '') }))
  const pickedFor = context.includes(PICKED) && before.findLast(({ role }) => role === 'user')?.text
  const question = task ?? (pickedFor || words)
  const results = new Map(after.flatMap((one) => (one.tool_call_id ? [[one.tool_call_id, textOf(one)]] : [])))
  return {
    question,
    isTask: task !== undefined,
    before,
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
