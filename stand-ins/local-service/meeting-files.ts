// Writes the files of a meeting, which the application reads during the meeting and afterwards.

import { appendFileSync, existsSync, globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { transcriptBlock } from '../conversations.ts'
import { inData, readJson, writeWhole } from './data-folder.ts'

export interface MeetingRecord {
  title: string
  started_at: string
  ended_at?: string
  status: 'recording' | 'closed' | 'not_recording'
  ended_reason?: string
  mode: string
  language: string
  also_spoken?: string[]
  summary_language?: string
  wiki: string
  participants: string[]
}

function meetingFolder(id: string): string {
  if (!/^[^./\\][^/\\]*(\/[^./\\][^/\\]*)?$/.test(id)) throw new Error(`That is no meeting: ${id}`)
  return inData('data', 'note-taking', id)
}

/** Makes the folder of a new meeting and returns the meeting's id. */
export function createMeeting(record: MeetingRecord): string {
  const now = new Date(record.started_at)
  const day = `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(two).join('-')
  const words = record.title.toLowerCase().match(/[a-z0-9]+/g) ?? ['meeting']
  const name = `${day}/${time}_${words.join('-').slice(0, 40)}`
  let id = name
  for (let again = 2; existsSync(meetingFolder(id)); again++) id = `${name}-${again}`
  mkdirSync(meetingFolder(id), { recursive: true })
  writeRecord(id, record)
  return id
}

/** The record of a meeting. It is read again each time, since the application changes the title in this file. */
export function readRecord(id: string): MeetingRecord | null {
  return readJson(join(meetingFolder(id), 'session.json'))
}

function writeRecord(id: string, record: MeetingRecord): void {
  writeWhole(join(meetingFolder(id), 'session.json'), JSON.stringify(record, null, 2))
}

export function changeRecord(id: string, change: Partial<MeetingRecord>): MeetingRecord | null {
  const record = readRecord(id)
  if (!record) return null
  const changed = { ...record, ...change }
  writeRecord(id, changed)
  return changed
}

export function appendToTranscript(id: string, said: Parameters<typeof transcriptBlock>[0]): void {
  appendFileSync(join(meetingFolder(id), 'transcript.md'), transcriptBlock(said))
}

function readTranscript(id: string): string {
  const file = join(meetingFolder(id), 'transcript.md')
  return existsSync(file) ? readFileSync(file, 'utf8') : ''
}

const MOST_MEETINGS = 50

export function pastMeetings(query = '') {
  const ids = globSync('*/*/session.json', { cwd: inData('data', 'note-taking') }).map(dirname)
  return ids
    .sort()
    .reverse()
    .map((id) => ({ session_id: id, ...readRecord(id) }))
    .filter(({ title = '' }) => title.toLowerCase().includes(query.toLowerCase()))
    .slice(0, MOST_MEETINGS)
}

export function readMeeting(id: string) {
  const record = readRecord(id)
  const notes = join(meetingFolder(id), 'notes.md')
  // The application marks notes that may repeat the user's mail, which is not for other programs.
  const isOpen = existsSync(notes) && !existsSync(join(meetingFolder(id), 'quotes-mail.json'))
  return (
    record && {
      session_id: id,
      ...record,
      transcript: withNames(readTranscript(id), namesIn(id)),
      notes: isOpen ? readFileSync(notes, 'utf8') : '',
    }
  )
}

export function writeNotes(id: string, text: Buffer): boolean {
  const folder = meetingFolder(id)
  if (!existsSync(folder)) return false
  writeFileSync(join(folder, 'notes.md'), text)
  return true
}

/** Writes the page of a meeting in the user's knowledge. */
export function writeSnapshotPage(id: string, record: MeetingRecord): void {
  // The name may come from a language model, and becomes the name of a folder here.
  if (!/^[\p{L}\p{N}][\p{L}\p{N} _-]*$/u.test(record.wiki)) return
  const title = record.title.replace(/\s+/g, ' ')
  const page = [
    '---',
    `title: ${JSON.stringify(title)}`,
    'type: meeting',
    'source: note-taker',
    `session_id: ${basename(id)}`,
    `language: ${record.language}`,
    `started_at: "${record.started_at}"`,
    `ended_at: "${record.ended_at}"`,
    'tags: [meeting]',
    '---',
    '',
    `# ${title}`,
    '',
    '## Transcript',
    '',
    withNames(readTranscript(id), namesIn(id)).trim(),
    '',
  ]
  writeWhole(inData('wiki', record.wiki, 'raw', 'meetings', `${basename(id)}.md`), page.join('\n'))
}

/** The names of the speakers by the times at which they spoke. The application writes this file. */
function namesIn(id: string): Record<string, unknown> {
  return readJson(join(meetingFolder(id), 'speakers.json')) ?? {}
}

function withNames(transcript: string, names: Record<string, unknown>): string {
  return transcript.replace(/^## system {2}_\((.*)\)_$/gm, (header, times) =>
    typeof names[times] === 'string' ? header.replace('system', () => String(names[times])) : header,
  )
}

function two(value: number): string {
  return String(value).padStart(2, '0')
}
