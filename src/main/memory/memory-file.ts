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
import { unquoteYaml } from '../../shared/front-matter.ts'
import { trimmed } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'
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

export interface MemoryFile {
  entry: MemoryEntry
  /** The properties that mean nothing to Ombrel, in their order. */
  extra: [key: string, value: string][]
}

const KNOWN_KEYS = new Set([
  ...['name', 'description', 'type', 'source', 'expires', 'aliases'],
  ...['status', 'state', 'topic', 'people', 'sensitive'],
])

export function parseMemoryFile(name: string, page: string, updatedAt: number): MemoryFile {
  const { properties, body } = splitFile(page)
  const value = (key: string) => properties.get(key) ?? ''
  const type = coerceType(value('type'))
  const people = cleanPeople(value('people'))
  const entry: MemoryEntry = {
    name,
    description: value('description'),
    type,
    updatedAt,
    source: value('source') || undefined,
    expires: isIsoDate(value('expires')) ? value('expires') : undefined,
    aliases: value('aliases') ? cleanAliases(value('aliases')) : undefined,
    status: value('status') === 'provisional' ? 'provisional' : undefined,
    state: coerceState(type, value('state')),
    topic: coerceTopic(value('topic')),
    people: people.length > 0 ? people : undefined,
    // As other editors write it, too.
    sensitive: /^(?:true|yes|on)$/i.test(value('sensitive').trim()) || undefined,
    body,
  }
  return { entry: withoutAbsent(entry), extra: [...properties].filter(([key]) => !KNOWN_KEYS.has(key)) }
}

/** So that an entry can be spread over another, and is sent to pages without empty fields. */
export function withoutAbsent(entry: MemoryEntry): MemoryEntry {
  return Object.fromEntries(Object.entries(entry).filter(([, value]) => value !== undefined)) as never
}

/** Other editors break a long text into indented lines, at times below a sign such as ">-". */
const GOES_ON = /(: [|>][+-]?)?\r?\n[ \t]+(?=[^\s-])/g

function splitFile(page: string): { properties: Map<string, string>; body: string } {
  const properties = new Map<string, string>()
  const [opening] = /^---\r?\n/.exec(page) ?? []
  const rest = page.slice(opening?.length)
  const end = opening ? rest.search(/(?<![^\n])---/) : -1
  if (end < 0) return { properties, body: page.trim() }

  const front = rest.slice(0, end).replace(GOES_ON, (_, sign) => (sign ? ': ' : ' '))
  /** The key whose items stand below it, one a line, as other editors write lists. */
  let listKey = ''
  for (const line of front.split(/\r?\n/)) {
    const [, key, value = ''] = /^([\p{L}\p{N}_][\p{L}\p{M}\p{N}_ -]*):(.*)$/su.exec(line) ?? []
    const [, item] = /^\s*- (.*)$/s.exec(line) ?? []
    if (key) {
      properties.set(key, unquoteYaml(value))
      listKey = value.trim() ? '' : key
    } else if (item && listKey) {
      const items = [properties.get(listKey), unquoteYaml(item)]
      properties.set(listKey, items.filter(Boolean).join(', '))
    }
  }
  return { properties, body: rest.slice(end + 3).trim() }
}

export function writtenMemory({ entry, extra }: MemoryFile): string {
  const { aliases = [], people = [] } = entry
  const lines = [
    '---',
    `name: ${quoted(entry.name)}`,
    `description: ${quoted(entry.description)}`,
    `type: ${entry.type}`,
    entry.source && `source: ${quoted(entry.source)}`,
    entry.expires && `expires: ${entry.expires}`,
    aliases.length > 0 && `aliases: ${JSON.stringify(aliases)}`,
    entry.status && `status: ${entry.status}`,
    entry.state && `state: ${entry.state}`,
    entry.topic && `topic: ${entry.topic}`,
    people.length > 0 && `people: ${JSON.stringify(people)}`,
    entry.sensitive && 'sensitive: true',
    ...extra.map(([key, value]) => `${key}: ${quoted(value)}`),
    '---',
  ]
  return `${lines.filter(Boolean).join('\n')}\n\n${entry.body.trim()}\n`
}

/** What a property can hold of a text. */
export function inLine(value: string): string {
  return value.replace(/[\r\n]+/g, ' ').trim()
}

function quoted(value: string): string {
  return JSON.stringify(inLine(value))
}
