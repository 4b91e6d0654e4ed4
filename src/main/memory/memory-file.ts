// How a memory is stored in its file: a block of properties, then the text. The user may edit these files, so
// everything that is read from them is checked, and properties that the user has added are kept.

import { createHash } from 'node:crypto'
import {
  MEMORY_TOPICS,
  MEMORY_TYPES,
  type MemoryEntry,
  type MemoryTopic,
  type MemoryType,
  PROJECT_STATES,
  type ProjectState,
} from '../../shared/contract/bot-memory.ts'
import { itemsIn, readFront, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { propertiesIn } from '../../shared/knowledge/front-properties.ts'
import { trimmed } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { changeFront, withItems, withProperty } from '../knowledge/edit-front-matter.ts'
import { cleanAliases, cleanPeople } from './aliases-and-people.ts'

const NAME_CHARS = 80

/** Names that no memory can have. On most Macs "memory.md" is the same file as "MEMORY.md", the index. */
const RENAMED = new Map([
  ['memory', 'memory-note'],
  ['profile', 'profile-note'],
])

/**
 * A letter that can't be in a name. A text with such letters gets a hash as a part of its name, so that "王伟 birthday"
 * and "李娜 birthday" are two memories.
 */
const OTHER_LETTER = /(?![a-z0-9])[\p{L}\p{N}]/u
const MARK_CHARS = 8

/**
 * Turns any text into the name of a memory; equal texts get equal names. Throws when the text has no letters or digits.
 */
export function normalizeName(given: string): string {
  const text = given
    .normalize('NFC')
    .toLowerCase()
    .trim()
    .replace(/[\s_]+/g, '-')
  const words = text
    .replace(/[^a-z0-9-]/g, '')
    .replace(/-+/g, '-')
    .replace(/^-/, '')
  if (OTHER_LETTER.test(text)) {
    const mark = createHash('sha1').update(text).digest('hex').slice(0, MARK_CHARS)
    return `${cut(words, NAME_CHARS - MARK_CHARS - 1) || 'note'}-${mark}`
  }
  const name = cut(words, NAME_CHARS)
  if (!name) throw new Error(`Unusable memory name: ${JSON.stringify(given)}`)
  return RENAMED.get(name) ?? name
}

function cut(words: string, chars: number): string {
  return words.slice(0, chars).replace(/-$/, '')
}

export function memoryPath(name: string): string {
  return dataPath('memory', `${name}.md`)
}

/** Returns the name of the memory that a file is for, or null when it is not the file of a memory. */
export function nameOfFile(file: string): string | null {
  const [, name] = /^([a-z0-9]+(?:-[a-z0-9]+)*)\.md$/.exec(file) ?? []
  return name && name.length <= NAME_CHARS && !RENAMED.has(name) ? name : null
}

export function coerceType(value: unknown): MemoryType {
  return MEMORY_TYPES.find((type) => type === value) ?? 'fact'
}

export function coerceTopic(value: unknown): MemoryTopic | undefined {
  const written = trimmed(value).toLowerCase()
  return MEMORY_TOPICS.find((topic) => topic === written)
}

/** Returns undefined for everything but projects, since only they have a state. */
export function coerceState(type: MemoryType, value: unknown): ProjectState | undefined {
  return type === 'project' ? PROJECT_STATES.find((state) => state === value) : undefined
}

/** Accepts dates that don't exist too: when a model says that something ends on "2027-02-30", it still ends. */
export function isIsoDate(value: unknown): value is string {
  return typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value)
}

/**
 * Reads a memory from its file. `fileDate` only counts for a text that the user has written there, or an earlier version of Ombrel:
 * copies of a file get new dates.
 */
export function parseMemoryFile(name: string, page: string, fileDate: number): MemoryEntry {
  const memory = propertiesOf(name, page, fileDate)
  const dated = datedText(page)
  if (!dated) return memory
  if (dated.isSame) return { ...memory, updatedAt: dated.at }
  // What the user has written isn't a guess, and doesn't end with the day for which Ombrel had made a note.
  const { status, expires, ...users } = memory
  return users
}

/** The property that says from when the text of a memory is. A short hash shows whether it is still the same text. */
const DATED = 'remembered'

/** Returns null for a file that doesn't say from when its text is. */
export function datedText(page: string): { at: number; isSame: boolean } | null {
  const { front } = splitFrontmatter(page)
  const [, day = '', hash] = /^(\S+) ([0-9a-f]{8})$/.exec(readFront(front).field(DATED)) ?? []
  const at = Date.parse(day)
  return at > 0 ? { at, isSame: hash === textHash(page) } : null
}

function textHash(page: string): string {
  const { description, body } = propertiesOf('', page, 0)
  const text = `${description}\n${body}`.replaceAll('\r', '').normalize('NFC')
  return createHash('sha1').update(text).digest('hex').slice(0, MARK_CHARS)
}

function propertiesOf(name: string, page: string, updatedAt: number): MemoryEntry {
  const { front, body } = splitFrontmatter(page)
  const { field: value, items } = readFront(front)
  const type = coerceType(value('type'))
  const aliases = cleanAliases(items('aliases'))
  const people = cleanPeople(items('people'))
  return withoutAbsent({
    name,
    description: value('description'),
    type,
    updatedAt,
    source: value('source') || undefined,
    expires: isIsoDate(value('expires')) ? value('expires') : undefined,
    aliases: aliases.length > 0 ? aliases : undefined,
    status: value('status') === 'provisional' ? 'provisional' : undefined,
    state: coerceState(type, value('state')),
    topic: coerceTopic(value('topic')),
    people: people.length > 0 ? people : undefined,
    sensitive: flagOf(value('sensitive')) || undefined,
    quotesMail: flagOf(value('quotesMail')),
    body: body.trim(),
  })
}

/** Other editors write "yes" or "on" for true. */
function flagOf(written: string): boolean | undefined {
  const value = written.trim()
  return /^(?:true|yes|on)$/i.test(value) || (/^(?:false|no|off)$/i.test(value) ? false : undefined)
}

/**
 * Leaves out undefined fields, so that an entry can be spread over another and is sent to pages without empty fields.
 */
export function withoutAbsent(entry: MemoryEntry): MemoryEntry {
  return Object.fromEntries(Object.entries(entry).filter(([, value]) => value !== undefined)) as never
}

/** The properties of a memory, in the order in which they are written into a new file. */
const FIELDS = [
  ...(['name', 'description', 'type', 'source', 'expires', 'aliases'] as const),
  ...(['status', 'state', 'topic', 'people', 'sensitive', 'quotesMail'] as const),
]
const TEXTS = ['name', 'description', 'source']
const CLEAN = { aliases: cleanAliases, people: cleanPeople }

const ALWAYS_THERE = ['name', 'description', 'type']

/**
 * Returns the text of a memory's file. `page` is the earlier text: properties that don't change stay exactly as they
 * are written there, whichever editor wrote them.
 */
export function writtenMemory(entry: MemoryEntry, page: string): string {
  const before = propertiesOf(entry.name, page, entry.updatedAt)
  const { head, body } = splitFrontmatter(page)
  const newBody = `${head.includes('---') ? '\n' : ''}${entry.body.trim()}\n`
  const written = changeFront(head + (body && entry.body === before.body ? body : newBody), (front) => {
    let changed = front
    for (const field of FIELDS) {
      if (field === 'aliases' || field === 'people') {
        changed = withNames(changed, field, before[field], entry[field])
        continue
      }
      const value = entry[field]
      const isMissing = ALWAYS_THERE.includes(field) && propertiesIn(front, field).length === 0
      if (value === before[field] && !isMissing) continue
      const written = TEXTS.includes(field) ? quoted(String(value)) : String(value)
      changed = withProperty(changed, field, value === undefined ? null : written)
    }
    return changed
  })
  const date = `"${new Date(entry.updatedAt).toISOString()} ${textHash(written)}"`
  return changeFront(written, (front) => withProperty(front, DATED, date))
}

/** Changes a list of names. The file may hold more names than are read into a memory, and those stay in the file. */
function withNames(
  front: string,
  key: keyof typeof CLEAN,
  before: string[] = [],
  wanted: string[] = [],
): string {
  const gone = before.filter((name) => !wanted.includes(name))
  const added = wanted.filter((name) => !before.includes(name))
  if (gone.length === 0 && added.length === 0) return front
  const kept = itemsIn(front, key).filter((written) => !gone.includes(CLEAN[key]([written])[0] ?? ''))
  const names = [...kept, ...added]
  if (kept.length > 0) return withItems(front, key, names)
  return withProperty(front, key, names.length > 0 ? JSON.stringify(names) : null)
}

/** Makes a text fit into a property, which has one line. */
export function inLine(value: string): string {
  return value.replace(/[\r\n]+/g, ' ').trim()
}

function quoted(value: string): string {
  return JSON.stringify(inLine(value))
}
