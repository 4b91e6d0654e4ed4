// The conversations that Claude Code keeps on this machine: one file of JSON lines each, in a folder for each project.

import { statSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import type { AiSessionRow } from '../../../shared/contract/knowledge.ts'
import { excerpt } from '../../../shared/text.ts'
import { list, parsedJson, record, trimmed } from '../../../shared/untrusted.ts'
import { givingWay } from '../../foundation/give-way.ts'
import { entriesOf } from '../../foundation/read-folder.ts'
import { readTextStart } from '../../foundation/read-text.ts'
import { previewOf, type Turn } from './dialogue.ts'
import { jsonLines } from './long-json.ts'

const LIST_CAP = 40
const LEAST_BYTES = 2048
const HEAD_BYTES = 256 * 1024

const projectsFolder = () => join(homedir(), '.claude', 'projects')

/** The latest first. */
export async function listAiSessions(): Promise<AiSessionRow[]> {
  const files: { path: string; project: string; mtime: number; size: number }[] = []
  const giveWay = givingWay()
  for (const folder of entriesOf(projectsFolder())) {
    if (folder.name.startsWith('.')) continue
    const project = folder.name.split('-').filter(Boolean).at(-1) ?? ''
    for (const { name } of entriesOf(join(projectsFolder(), folder.name))) {
      await giveWay()
      const path = join(projectsFolder(), folder.name, name)
      // A session has files of its own for the agents that it sends out, often many.
      const isOwn = name.endsWith('.jsonl') && !name.startsWith('agent-')
      const file = isOwn ? statSync(path, { throwIfNoEntry: false }) : undefined
      if (!file?.isFile() || file.size < LEAST_BYTES) continue
      files.push({ path, project, mtime: Math.round(file.mtimeMs), size: file.size })
    }
  }
  const rows: AiSessionRow[] = []
  for (const { path, project, mtime, size } of files.sort((one, other) => other.mtime - one.mtime)) {
    if (rows.length === LIST_CAP) break
    const { summary, preview, isAgents } = await headOf(path)
    if (isAgents) continue
    const title = summary || excerpt(preview, 0, 80)
    const sizeKb = Math.round(size / 1024)
    if (title) rows.push({ id: path, tool: 'claude-code', project, title, preview, mtime, sizeKb })
  }
  return rows
}

/** What the beginning of a session tells about it; empty texts when it can't be read. */
async function headOf(path: string): Promise<{ summary: string; preview: string; isAgents: boolean }> {
  const head = { summary: '', preview: '', isAgents: false }
  const beginning = await readTextStart(path, HEAD_BYTES).catch(() => '')
  for (const line of beginning.split('\n')) {
    const entry = record(parsedJson(line))
    if (entry.type === 'summary') head.summary ||= trimmed(entry.summary)
    const turn = turnIn(entry)
    // What an agent was told by another one.
    if (turn && entry.isSidechain === true) return { ...head, isAgents: true }
    if (turn?.isUser && !turn.text.startsWith('<')) head.preview ||= previewOf(turn.text)
    if (head.summary && head.preview) break
  }
  return head
}

/** Null for what is nothing that one of the two said. */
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

/** What the program itself put in the user's mouth. */
const FURNITURE = /^(?:<system-reminder|<local-command|\[\{)/

export interface AgentSession {
  turns: Turn[]
  name: string
  summary: string
}

/** The id comes from a page: it must be a session of the list. */
export async function readAgentSession(id: string): Promise<AgentSession> {
  const isInside = id.startsWith(`${projectsFolder()}/`) && !id.includes('..')
  if (!isInside || !id.endsWith('.jsonl')) throw new Error('Not a Claude Code session file.')
  const turns: Turn[] = []
  for await (const line of jsonLines(id)) {
    const turn = turnIn(line)
    if (turn && !FURNITURE.test(turn.text)) turns.push(turn)
  }
  return { turns, name: basename(id), summary: (await headOf(id)).summary }
}
