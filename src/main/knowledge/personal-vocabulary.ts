// The names and terms that matter most to the user. Speech recognition spells just these wrong, and a model that knows
// them puts them right.

import type { KnowledgeEntity, WikiPageMeta } from '../../shared/contract/knowledge.ts'
import { nameCase } from '../../shared/words/name-case.ts'
import { namesOf } from '../../shared/words/names-in-text.ts'
import { listEntities } from './entities.ts'
import { isSpellingFix } from './name-spelling.ts'
import { listWikiPages } from './page-list.ts'
import { vocabularyItems } from './vocabulary.ts'

const MAX_TERMS = 40
/** Naming a speaker teaches a term too, so that there are soon more than fit. */
const MAX_TAUGHT_FIRST = 20
const CACHE_TTL_MS = 5 * 60_000

let cached = { terms: [] as string[], builtAt: Number.NEGATIVE_INFINITY }

/** For the end of a system prompt; empty when no term is known. */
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
    // Neither what the user has taught nor the people and projects of these days crowd out the other.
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

/** Pages also answer to what their people were called by mistake, and nothing must be corrected to that. */
function misheardNames(entities: KnowledgeEntity[]): Set<string> {
  // No more can come into the list, and comparing how Chinese names sound takes its time.
  const likely = entities.slice(0, MAX_TERMS)
  const misheard = likely.flatMap(({ name, aliases }) =>
    aliases.filter((alias) => isSpellingFix(name, alias)),
  )
  const right = new Set(entities.map(({ name }) => name.toLowerCase()))
  return new Set(misheard.map((name) => name.toLowerCase()).filter((name) => !right.has(name)))
}

/** What the people and projects with a page are called, the latest first; none when the pages can't be read. */
export async function entityNames(): Promise<string[]> {
  const entities = await listEntities().catch(() => [])
  return entities.flatMap(namesOf)
}

/** Say what kind of page it is, not what it is about. */
const KIND_TAGS = ['journal', 'snap', 'person', 'project', 'company']

function topicsOf({ section, relPath, title, tags = [] }: WikiPageMeta): string[] {
  const topics = tags.filter((tag) => !KIND_TAGS.includes(tag))
  const isTopic = section === 'wiki' && !/^wiki\/(?:people|projects)\//.test(relPath)
  return isTopic ? [...topics, title] : topics
}

/** Neither a number, a date or a time, nor a title that was never chosen, nor the beginning of a sentence. */
function isUsable(term: string): boolean {
  const isUnusable =
    term.length < 2 ||
    term.length > 30 ||
    /^[\d\s:./-]+$/.test(term) ||
    /^(?:untitled|screenshot|journal\b)/i.test(term) ||
    /^(?:the|an?)\s/i.test(term)
  return !isUnusable
}
