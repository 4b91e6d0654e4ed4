// Lists and reads the conversations that Claude Code has stored on this machine. Each project has a folder, and each
// conversation is a file with one JSON record in each line.

import { statSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import type { AiSessionRow } from '../../../shared/contract/ai.ts'
import { excerpt } from '../../../shared/text.ts'
import { list, parsedJson, record, trimmed } from '../../../shared/untrusted.ts'
import { givingWay } from '../../foundation/give-way.ts'
import { entriesOf } from '../../foundation/read-folder.ts'
import { readTextStart } from '../../foundation/read-text.ts'
import { previewOf, type Turn } from './dialogue.ts'
import { jsonLines } from './long-json.ts'

const MOST_SESSIONS = 40
const LEAST_BYTES = 2048
const HEAD_BYTES = 256 * 1024

const projectsFolder = () => join(homedir(), '.claude', 'projects')

/** Returns the conversations, the latest first. */
export async function listAiSessions(): Promise<AiSessionRow[]> {
  const files: { path: string; project: string; mtime: number; size: number }[] = []
  const giveWay = givingWay()
  for (const folder of entriesOf(projectsFolder())) {
    if (folder.name.startsWith('.')) continue
    const project = folder.name.split('-').filter(Boolean).at(-1) ?? ''
    for (const { name } of entriesOf(join(projectsFolder(), folder.name))) {
      await giveWay()
      const path = join(projectsFolder(), folder.name, name)
      // A session can start other agents, often many, which have files of their own. They are not listed.
      const isSession = name.endsWith('.jsonl') && !name.startsWith('agent-')
      const file = isSession ? statSync(path, { throwIfNoEntry: false }) : undefined
      if (!file?.isFile() || file.size < LEAST_BYTES) continue
      files.push({ path, project, mtime: Math.round(file.mtimeMs), size: file.size })
    }
  }
  const rows: AiSessionRow[] = []
  for (const { path, project, mtime, size } of files.sort((one, other) => other.mtime - one.mtime)) {
    if (rows.length === MOST_SESSIONS) break
    const { summary, preview, isSubagent } = await readBeginning(path)
    if (isSubagent) continue
    const title = summary || excerpt(preview, 0, 80)
    const sizeKb = Math.round(size / 1024)
    if (title) rows.push({ id: path, tool: 'claude-code', project, title, preview, mtime, sizeKb })
  }
  return rows
}

/** Returns what the beginning of a session says about it, with empty texts if it can't be read. */
async function readBeginning(
  path: string,
): Promise<{ summary: string; preview: string; isSubagent: boolean }> {
  const head = { summary: '', preview: '', isSubagent: false }
  const beginning = await readTextStart(path, HEAD_BYTES).catch(() => '')
  for (const line of beginning.split('\n')) {
    const entry = record(parsedJson(line))
    if (entry.type === 'summary') head.summary ||= trimmed(entry.summary)
    const turn = turnIn(entry)
    // This marks a message that one agent has sent to another.
    if (turn && entry.isSidechain === true) return { ...head, isSubagent: true }
    if (turn?.isUser && !turn.text.startsWith('<')) head.preview ||= previewOf(turn.text)
    if (head.summary && head.preview) break
  }
  return head
}

/** Returns null for a line that is not a message of the user or the assistant. */
function turnIn(entry: unknown): Turn | null {
  const { role, content } = record(record(entry).message)
  if (role !== 'user' && role !== 'assistant') return null
  const text = typeof content === 'string' ? content : textOf(content)
  return text.trim() ? { isUser: role === 'user', text: text.trim() } : null
}

function textOf(blocks: unknown): string {
  return list(blocks)
    .map(record)
    .flatMap(({ type, text }) => (type === 'text' && typeof text === 'string' ? [text] : []))
    .join('\n')
}

/** Messages that look as if the user had written them, but which the program has added. */
const INSERTED_BY_PROGRAM = /^(?:<system-reminder|<local-command|\[\{)/

export interface AgentSession {
  turns: Turn[]
  name: string
  summary: string
}

/** Reads a session. The id comes from a window, so anything that isn't a path in the folder of sessions is refused. */
export async function readAgentSession(id: string): Promise<AgentSession> {
  const isInside = id.startsWith(`${projectsFolder()}/`) && !id.includes('..')
  if (!isInside || !id.endsWith('.jsonl')) throw new Error('Not a Claude Code session file.')
  const turns: Turn[] = []
  for await (const line of jsonLines(id)) {
    const turn = turnIn(line)
    if (turn && !INSERTED_BY_PROGRAM.test(turn.text)) turns.push(turn)
  }
  return { turns, name: basename(id), summary: (await readBeginning(id)).summary }
}
