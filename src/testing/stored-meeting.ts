import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'

/** Writes a file into the data folder. Anything but a text is written as JSON. */
export function writeData(path: string, content: unknown): void {
  const file = join(homedir(), '.ombrel', path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content))
}

export function readData(path: string): string {
  return readFileSync(join(homedir(), '.ombrel', path), 'utf8')
}

/** Stores a finished meeting, with further files in its folder. */
export function storeMeeting(id: string, session: object = {}, files: Record<string, unknown> = {}): void {
  const record = { title: 'Sync', started_at: '2026-09-16T10:00:00.000Z', status: 'closed', ...session }
  for (const [name, content] of Object.entries({ 'session.json': record, ...files }))
    writeData(`data/note-taking/${id}/${name}`, content)
}
