// Collects the names and terms that matter most to the user. Speech recognition often misspells them, and a model that
// gets this list can correct them.

import type { KnowledgeEntity, WikiPageMeta } from '../../shared/contract/wiki.ts'
import { nameCase } from '../../shared/words/name-case.ts'
import { namesOf } from '../../shared/words/names-in-text.ts'
import { isSpellingFix } from './name-spelling.ts'
import { listWikiPages } from './page-list.ts'
import { listEntities } from './people-and-projects/entities.ts'
import { vocabularyItems } from './vocabulary.ts'

const MAX_TERMS = 40
/** How many of the terms that the user has added come first. There can be many, since naming a speaker adds one too. */
const MAX_TAUGHT_FIRST = 20
const CACHE_TTL_MS = 5 * 60_000

let cached = { terms: [] as string[], builtAt: Number.NEGATIVE_INFINITY }

/** Returns the list as a text for the end of a system prompt. Empty when there are no terms. */
export async function vocabularyPromptBlock(): Promise<string> {
  const terms = await personalVocabulary()
  if (terms.length === 0) return ''
  return `\n\nPERSONAL VOCABULARY — names and terms this user actually uses. When the transcript contains a similar-sounding or differently-spelled variant of one of these, correct it to the EXACT spelling below. Never force a match on unrelated words:\n${terms.join(' · ')}`
}

export async function personalVocabulary(): Promise<string[]> {
  if (Date.now() - cached.builtAt < CACHE_TTL_MS) return cached.terms
  const entities = await listEntities().catch(() => [])
  const names = entities.flatMap(namesOf)
  const spellings = vocabularyItems(names).filter(({ trusted }) => trusted)
  const taught = spellings.filter(({ manual }) => manual).map(({ term }) => term)
  const candidates = [
    // Only some of the user's own terms come first, so that there is room for people and projects too.
    ...taught.slice(0, MAX_TAUGHT_FIRST),
    ...names.map(nameCase),
    ...spellings.map(({ term }) => term),
    ...(await listWikiPages()).flatMap(topicsOf),
  ]
  const terms = new Map<string, string>()
  const wrong = misheardNames(entities)
  for (const term of candidates.map((candidate) => candidate.trim()).filter(isUsable)) {
    const key = term.toLowerCase()
    if (!terms.has(key) && !wrong.has(key)) terms.set(key, term)
  }
  cached = { terms: [...terms.values()].slice(0, MAX_TERMS), builtAt: Date.now() }
  return cached.terms
}

/**
 * Returns names that are only wrong spellings. The page of a person has such names as aliases, but no text should be
 * corrected to them.
 */
function misheardNames(entities: KnowledgeEntity[]): Set<string> {
  const misheard = entities.flatMap(({ name, aliases }) =>
    aliases.filter((alias) => isSpellingFix(name, alias)),
  )
  const right = new Set(entities.map(({ name }) => name.toLowerCase()))
  return new Set(misheard.map((name) => name.toLowerCase()).filter((name) => !right.has(name)))
}

/** Returns the names of all people and projects with a page, the latest first. Empty when the pages can't be read. */
export async function entityNames(): Promise<string[]> {
  const entities = await listEntities().catch(() => [])
  return entities.flatMap(namesOf)
}

/** Tags that tell the kind of a page, and not what it is about. */
const KIND_TAGS = ['journal', 'meeting', 'shared', 'snap', 'person', 'project', 'company']

function topicsOf({ section, relPath, title, tags = [] }: WikiPageMeta): string[] {
  // A tag in small letters doesn't tell how a name is spelt.
  const topics = tags.filter(
    (tag) => !KIND_TAGS.includes(tag) && (/\p{Lu}/u.test(tag) || !/\p{Ll}/u.test(tag)),
  )
  const isTopic = section === 'wiki' && !/^wiki\/(?:people|projects)\//.test(relPath)
  return isTopic ? [...topics, title] : topics
}

/** Whether a text can be a term. Numbers, dates, automatic titles and beginnings of sentences can't. */
function isUsable(term: string): boolean {
  const isUnusable =
    term.length < 2 ||
    term.length > 30 ||
    /^[\d\s:./-]+$/.test(term) ||
    /^(?:untitled|screenshot|journal\b)/i.test(term) ||
    /^(?:the|an?)\s/i.test(term)
  return !isUnusable
}
