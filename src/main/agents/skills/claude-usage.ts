// Counts on how many of the last days Claude Code has used each skill and tool server. Its logs show that, but can be
// gigabytes long. So each log is read once, and later only what was added to it.

import { type FileHandle, open, readdir, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { localDateStamp } from '../../../shared/text.ts'
import { list, onlyText, parsedJson, record } from '../../../shared/untrusted.ts'
import { writeJsonAtomicSync } from '../../foundation/atomic-write.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { readJson } from '../../foundation/read-text.ts'

type Call = [day: string, kind: 'skill' | 'mcp', name: string]

interface LogRead {
  mtimeMs: number
  size: number
  /** Where the last whole line ends. */
  readTo: number
  calls: Call[]
}

/** The number of days by name. */
export interface ClaudeUsage {
  skill: Map<string, number>
  mcp: Map<string, number>
}

const DAY_MS = 24 * 60 * 60_000
const WINDOW_DAYS = 30

const cacheFile = () => dataPath('cache', 'claude-usage.json')

export async function claudeUsage(): Promise<ClaudeUsage> {
  const since = Date.now() - WINDOW_DAYS * DAY_MS
  const known = record(readJson(cacheFile()))
  const logs: Record<string, LogRead> = {}
  for (const path of await logFiles()) {
    const read = await readLog(path, since, asLogRead(known[path])).catch(() => null)
    if (read) logs[path] = read
  }
  try {
    writeJsonAtomicSync(cacheFile(), logs)
  } catch (error) {
    console.warn('[agents] the logs of Claude Code will have to be read again:', error)
  }
  return countDays(Object.values(logs), localDateStamp(new Date(since)))
}

function countDays(logs: LogRead[], firstDay: string): ClaudeUsage {
  const calls = new Set(logs.flatMap((log) => log.calls.map((call) => JSON.stringify(call))))
  const usage: ClaudeUsage = { skill: new Map(), mcp: new Map() }
  for (const call of calls) {
    const [day, kind, name] = JSON.parse(call) as Call
    if (day >= firstDay) usage[kind].set(name, (usage[kind].get(name) ?? 0) + 1)
  }
  return usage
}

async function logFiles(): Promise<string[]> {
  const projects = join(homedir(), '.claude', 'projects')
  const names = await readdir(projects).catch(() => [])
  const files: string[] = []
  for (const name of names) {
    const logs = await readdir(join(projects, name)).catch(() => [])
    files.push(...logs.filter((log) => log.endsWith('.jsonl')).map((log) => join(projects, name, log)))
  }
  return files
}

function asLogRead(stored: unknown): LogRead | null {
  const { mtimeMs, size, readTo, calls } = record(stored)
  const isWhole = [mtimeMs, size, readTo].every(Number.isFinite) && Array.isArray(calls)
  return isWhole ? (stored as LogRead) : null
}

/** Returns null for a log that is too old to matter. */
async function readLog(path: string, since: number, known: LogRead | null): Promise<LogRead | null> {
  const { mtimeMs, size } = await stat(path)
  if (mtimeMs < since) return null
  if (known?.mtimeMs === mtimeMs && known.size === size) return known
  // A log only grows. One that is shorter than before is another one.
  const earlier = known && known.size <= size ? known : { readTo: 0, calls: [] }
  const file = await open(path)
  try {
    const { calls, readTo } = await callsFrom(file, earlier.readTo)
    const all = new Map([...earlier.calls, ...calls].map((call) => [JSON.stringify(call), call]))
    return { mtimeMs, size, readTo, calls: [...all.values()] }
  } finally {
    await file.close()
  }
}

const CHUNK_BYTES = 1024 * 1024
/** Longer lines contain pictures or whole files. */
const LONGEST_LINE = 4 * CHUNK_BYTES
const LINE_FEED = 10

/** The core can do other things between two chunks. */
async function callsFrom(file: FileHandle, start: number): Promise<{ calls: Call[]; readTo: number }> {
  const calls: Call[] = []
  const chunk = Buffer.alloc(CHUNK_BYTES)
  let rest = Buffer.alloc(0)
  let at = start
  for (;;) {
    const { bytesRead } = await file.read(chunk, 0, CHUNK_BYTES, at)
    if (bytesRead === 0) return { calls, readTo: at - rest.length }
    at += bytesRead
    const bytes = Buffer.concat([rest, chunk.subarray(0, bytesRead)])
    const end = bytes.lastIndexOf(LINE_FEED) + 1
    calls.push(...callsIn(bytes.subarray(0, end)))
    rest = bytes.subarray(end)
    if (rest.length > LONGEST_LINE) rest = Buffer.alloc(0)
  }
}

/** Only lines with these words can report a call, so that hardly any line has to be parsed. */
const TOOL_USE = '"tool_use"'
const NAMES = ['"Skill"', '"mcp__']

/** Every line must be whole. */
function callsIn(lines: Buffer): Call[] {
  const calls: Call[] = []
  let end = 0
  for (;;) {
    const hit = lines.indexOf(TOOL_USE, end)
    if (hit < 0) return calls
    end = lines.indexOf(LINE_FEED, hit)
    const line = lines.subarray(lines.lastIndexOf(LINE_FEED, hit) + 1, end)
    if (NAMES.some((name) => line.includes(name))) calls.push(...callsInLine(line.toString('utf8')))
  }
}

function callsInLine(line: string): Call[] {
  const { timestamp, message } = record(parsedJson(line))
  const day = onlyText(timestamp)?.slice(0, 10)
  if (!day) return []
  return list(record(message).content).flatMap((part): Call[] => {
    const { type, name, input } = record(part)
    if (type !== 'tool_use' || typeof name !== 'string') return []
    const skill = name === 'Skill' && onlyText(record(input).skill)
    if (skill) return [[day, 'skill', skillKey(skill)]]
    const server = name.startsWith('mcp__') && name.split('__')[1]
    return server ? [[day, 'mcp', server.toLowerCase()]] : []
  })
}

/** The name of a skill without that of its plugin, as in "anthropic-skills:pptx". */
export function skillKey(name: string): string {
  return name
    .slice(name.lastIndexOf(':') + 1)
    .trim()
    .toLowerCase()
}
