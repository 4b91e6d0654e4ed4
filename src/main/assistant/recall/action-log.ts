// The log of what the assistant has done for the user. It answers questions such as "what did you book for me?" long
// after the messages have left the chat.

import { type DateWindow, withoutDays } from '../../../shared/dates/date-window.ts'
import { stampOf } from '../../../shared/dates/day-labels.ts'
import { excerpt, inOneLine } from '../../../shared/text.ts'
import { isRecord, parsedJson, record, trimmed } from '../../../shared/untrusted.ts'
import { type Marks, storedMarks } from '../../chat/marks.ts'
import { writeFileAtomicSync } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { appendLine } from '../../foundation/log/append-line.ts'
import { readText } from '../../foundation/read-text.ts'
import { createTextRanking } from '../../search/rank-texts.ts'
import { parseSkillCall, routeOf } from '../skills/skill-calls.ts'
import type { ToolResult } from '../tool.ts'
import type { ToolCall } from '../turn.ts'
import { raiseDays } from './raise-days.ts'

/** Its words may be those of other people, such as the subject of a mail that was answered. */
export interface ActionLogEntry extends Marks {
  at: number
  /** The name of the tool. For a skill also what it ran, such as "gws calendar +insert". */
  tool: string
  /** What the call was about. */
  what: string
  /** The answer of the tool. */
  result: string
}

const KEPT_LINES = 2000
/**
 * The log is only shortened to `KEPT_LINES` once it is longer than this, so that not every new entry rewrites the file.
 */
const MOST_LINES = 2100
const WHAT_CHARS = 300
const RESULT_CHARS = 160
const MOST_FOUND = 5
const MOST_CHARS = 1500

const logPath = () => dataPath('bot', 'actions.jsonl')

/**
 * Records a call that did something, or may have done something. The caller checks whether the tool's calls belong in
 * the log (`isUnlogged`).
 */
export function logAction(call: ToolCall, { text, done, isUnsure }: ToolResult, marks: Marks): void {
  if (!done && !isUnsure) return
  const skill = parseSkillCall(call)
  const entry: ActionLogEntry = {
    at: Date.now(),
    tool: skill ? routeOf(skill).join(' ') : call.name,
    what: excerpt(inWords(skill?.inner ?? call.args), 0, WHAT_CHARS),
    result: excerpt(inOneLine(text), 0, RESULT_CHARS),
    ...marks,
  }
  appendLine(logPath(), JSON.stringify(entry))
  removeOldest()
}

/** Reads and writes without an `await` between them: otherwise an entry that is added meanwhile would be lost. */
function removeOldest(): void {
  const lines = storedLines()
  if (lines.length <= MOST_LINES) return
  try {
    writeFileAtomicSync(logPath(), `${lines.slice(-KEPT_LINES).join('\n')}\n`)
  } catch {
    // The log stays too long for now. The next entry tries again.
  }
}

function storedLines(): string[] {
  return readText(logPath())
    .split('\n')
    .filter((line) => line.trim())
}

/** The arguments that say what a call was about, the most important first. */
const TELLING = [
  ...['summary', 'title', 'subject', 'name', 'text', 'to', 'cc', 'attendees', 'start', 'end', 'at', 'when'],
  ...['date', 'due', 'calendar', 'list', 'channel', 'part', 'id', 'meeting_id', 'spec', 'instruction'],
  ...['query', 'file', 'document', 'spreadsheet', 'message', 'what'],
]
/** Arguments that contain further arguments. */
const NESTED = ['flags', 'params', 'json', 'arguments']
const MOST_ITEMS = 5
const VALUE_CHARS = 120
const DEEPEST = 4

function inWords(value: unknown, depth = 0): string {
  if (typeof value === 'string') return excerpt(inOneLine(value), 0, VALUE_CHARS)
  if (typeof value === 'number' || typeof value === 'boolean') return String(value)
  if (depth > DEEPEST) return ''
  const wordsOf = (inner: unknown) => inWords(inner, depth + 1)
  if (Array.isArray(value)) return value.slice(0, MOST_ITEMS).map(wordsOf).filter(Boolean).join(', ')
  if (!isRecord(value)) return ''
  // A time of Google Calendar.
  const timeIn = (one: unknown) => (isRecord(one) ? (one.dateTime ?? one.date ?? one) : one)
  const named = TELLING.map((key) => [key, wordsOf(timeIn(value[key]))]).filter(([, words]) => words)
  const nested = NESTED.map((key) => (isRecord(value[key]) ? wordsOf(value[key]) : ''))
  return [...named.map((part) => part.join(': ')), ...nested].filter(Boolean).join('; ')
}

/** A time for which something was made, as in "start: 2026-12-03T10:00". */
const MADE_FOR = /\b(?:start|end|at|when|date|due): \d{4}-\d{2}-\d{2}(?:[T ]\d{2}:\d{2})?/g

/** Of these actions, keeps only what was done, when and for which time. To be called when the words that led to them were deleted. */
export function forgetWordsOfActions(isMeant: (action: ActionLogEntry) => boolean = () => true): void {
  const entries = readActions()
  if (!entries.some(isMeant)) return
  const kept = entries.map((entry) => {
    if (!isMeant(entry)) return entry
    const what = (entry.what.match(MADE_FOR) ?? []).join('; ')
    return {
      ...entry,
      what,
      result: 'The details were deleted since.',
      quotesOthers: false,
      quotesMail: false,
    }
  })
  writeFileAtomicSync(logPath(), `${kept.map((entry) => JSON.stringify(entry)).join('\n')}\n`)
}

/** Returns the whole log, oldest entry first. */
export function readActions(): ActionLogEntry[] {
  return storedLines().flatMap((line) => {
    const entry = record(parsedJson(line))
    const { at, tool, what, result } = entry
    if (typeof at !== 'number') return []
    return {
      at,
      tool: trimmed(tool),
      what: trimmed(what),
      result: trimmed(result),
      ...storedMarks(entry),
    }
  })
}

const ASKS_WHAT_WAS_DONE = new RegExp(
  [
    '你(?:帮我)?(?:[做订约发建设加改存]|安排)了',
    '帮我(?:[做订约发建设加]|安排)了什么',
    '[做办]了什么',
    '\\bwhat (?:did|have) you (?:do|done|book|send|sent|schedule|create|set|add)',
    '\\bdid you (?:book|send|schedule|create|set|add|remind)',
    '\\byou (?:booked|sent|scheduled|created|added)',
  ].join('|'),
  'i',
)

/**
 * Finds the entries that a question is about. Those from the days that it names come first. If none shares a word with a question
 * about what the assistant did, returns the latest ones.
 */
export async function searchActions(
  question: string,
  entries: ActionLogEntry[],
  window: DateWindow | null = null,
): Promise<ActionLogEntry[]> {
  const latestFirst = entries.toReversed()
  const rank = createTextRanking<ActionLogEntry>(({ tool, what, result }) => `${tool} ${what} ${result}`)
  const found = raiseDays(await rank(withoutDays(question), latestFirst), latestFirst, window)
  const isAsked = window === null && ASKS_WHAT_WAS_DONE.test(question)
  return (found.length > 0 || !isAsked ? found : latestFirst).slice(0, MOST_FOUND)
}

/** Returns the entries as a text for the model. */
export function formatActions(entries: ActionLogEntry[]): string {
  if (entries.length === 0) return ''
  const lines = entries.map(
    ({ at, tool, what, result }) => `- ${stampOf(at)} — ${tool}${what && ` (${what})`} → ${result}`,
  )
  return excerpt(['What you (Ombrel) did for the user — action log:', ...lines].join('\n'), 0, MOST_CHARS)
}
