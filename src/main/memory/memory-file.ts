// One memory as its file holds it: a block of properties, then the text. The user may edit these files, so everything that
// is read from them is checked, and properties of the user's own are kept.

import { createHash } from 'node:crypto'
import {
  MEMORY_TOPICS,
  MEMORY_TYPES,
  type MemoryEntry,
  type MemoryTopic,
  type MemoryType,
  PROJECT_STATES,
  type ProjectState,
} from '../../shared/contract/memory.ts'
import { itemsIn, readFront, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { propertiesIn } from '../../shared/knowledge/front-properties.ts'
import { trimmed } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { changeFront, withItems, withProperty } from '../knowledge/edit-front-matter.ts'
import { cleanAliases, cleanPeople } from './aliases-and-people.ts'

const NAME_CHARS = 80

/** On most Macs "memory.md" is the same file as "MEMORY.md", the index. */
const RENAMED = new Map([
  ['memory', 'memory-note'],
  ['profile', 'profile-note'],
])

/** "王伟 birthday" and "李娜 birthday" are two memories, though only one word of each can stand in a name. */
const OTHER_LETTER = /(?![a-z0-9])[\p{L}\p{N}]/u
const MARK_CHARS = 8

/** Makes a memory's name of any text, always the same of the same text. Fails when there is no letter in it. */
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

/** The memory whose file is called that; null for every other file. */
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

/** Only projects have one. */
export function coerceState(type: MemoryType, value: unknown): ProjectState | undefined {
  return type === 'project' ? PROJECT_STATES.find((state) => state === value) : undefined
}

/** Also one that the calendar doesn't have: a model's "2027-02-30" still is an end. */
export function isIsoDate(value: unknown): value is string {
  return typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value)
}

export function parseMemoryFile(name: string, page: string, updatedAt: number): MemoryEntry {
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
    // As other editors write it, too.
    sensitive: /^(?:true|yes|on)$/i.test(value('sensitive').trim()) || undefined,
    body: body.trim(),
  })
}

/** So that an entry can be spread over another, and is sent to pages without empty fields. */
export function withoutAbsent(entry: MemoryEntry): MemoryEntry {
  return Object.fromEntries(Object.entries(entry).filter(([, value]) => value !== undefined)) as never
}

/** In the order in which a new memory has them. */
const FIELDS = [
  ...(['name', 'description', 'type', 'source', 'expires', 'aliases'] as const),
  ...(['status', 'state', 'topic', 'people', 'sensitive'] as const),
]
const TEXTS = ['name', 'description', 'source']
const CLEAN = { aliases: cleanAliases, people: cleanPeople }

const ALWAYS_THERE = ['name', 'description', 'type']

/** The page of a memory. What doesn't change stays as it stands in the earlier page, in the words of the user's editor. */
export function writtenMemory(entry: MemoryEntry, page: string): string {
  const before = parseMemoryFile(entry.name, page, entry.updatedAt)
  const { head, body } = splitFrontmatter(page)
  const newBody = `${head.includes('---') ? '\n' : ''}${entry.body.trim()}\n`
  return changeFront(head + (body && entry.body === before.body ? body : newBody), (front) => {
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
}

/** The file may name more than a memory has room for: these stay. */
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

/** What a property can hold of a text. */
export function inLine(value: string): string {
  return value.replace(/[\r\n]+/g, ' ').trim()
}

function quoted(value: string): string {
  return JSON.stringify(inLine(value))
}
