// Reads the aliases and the people of a memory. They come from files that the user may have edited and from models,
// which write them as lists, as JSON or as texts with commas.

import { isPlaceholderSpeaker } from '../../shared/meetings/placeholder-speakers.ts'
import { excerpt, inOneLine } from '../../shared/text.ts'
import { isRecord, list, parsedJson, text } from '../../shared/untrusted.ts'

const MAX_ITEMS = 8
const ALIAS_CHARS = 40
const PERSON_CHARS = 60

/** Returns other words for what a memory is about, in lower case and without duplicates. */
export function cleanAliases(raw: unknown): string[] {
  const aliases = itemsOf(raw).map((item) => {
    const alias = item.trim().toLowerCase()
    return excerpt(alias.replace(/^["']|["']$/g, ''), 0, ALIAS_CHARS)
  })
  return [...new Set(aliases)].filter(Boolean).slice(0, MAX_ITEMS)
}

/** Returns each person once, and leaves out placeholders such as "Speaker 1". */
export function cleanPeople(raw: unknown): string[] {
  const people = new Map<string, string>()
  for (const item of itemsOf(raw)) {
    const name = excerpt(inOneLine(item), 0, PERSON_CHARS)
    const key = name.toLowerCase()
    if (name && !isPlaceholderSpeaker(name) && !people.has(key)) people.set(key, name)
  }
  return [...people.values()].slice(0, MAX_ITEMS)
}

function itemsOf(raw: unknown): string[] {
  if (typeof raw !== 'string') return list(raw).map((item) => (isRecord(item) ? '' : text(item)))
  const stored = raw.trim()
  const items = parsedJson(stored)
  if (Array.isArray(items)) return itemsOf(items)
  return stored.replace(/^\[|\]$/g, '').split(/[,，、]/)
}
