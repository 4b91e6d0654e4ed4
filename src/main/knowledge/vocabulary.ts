// Stores names and terms from the user's meetings, so that transcripts and summaries spell them as the user does. They
// come from summaries, from speakers that the user has named, and from the user's own list.

import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { VocabularyListItem } from '../../shared/contract/vocab.ts'
import { byCharacters, inOneLine } from '../../shared/text.ts'
import { record, text, texts } from '../../shared/untrusted.ts'
import { CHINESE_CHARACTER } from '../../shared/words/east-asian.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'

interface VocabularyTerm {
  term: string
  /** The latest meetings whose summary had the term, the oldest first. */
  meetings: string[]
  lastSeen: string
  /** Set when the user has added the term. It is then always trusted and never removed. */
  manual?: true
}

interface Vocabulary {
  /** The terms by their keys. */
  terms: Record<string, VocabularyTerm>
  /** The keys of what the user has removed, which no meeting adds again. */
  removed: string[]
}

const FILE = 'vocabulary.json'
const MAX_TERMS = 400
const MAX_PER_MEETING = 40
const MAX_MEETINGS = 20

const file = vocabularyIn(() => dataPath('bot', FILE))

function vocabularyIn(path: () => string) {
  return stateFile<Vocabulary>(path, ({ terms, removed }) => {
    const known = Object.entries(record(terms)).filter(([, entry]) => text(record(entry).term))
    // An object without a prototype, since a term can be called "constructor".
    return {
      terms: Object.assign(Object.create(null), Object.fromEntries(known.map(asTerm))),
      removed: texts(removed),
    }
  })
}

function asTerm([key, stored]: [string, unknown]): [string, VocabularyTerm] {
  const { term, meetings, lastSeen, manual } = record(stored)
  return [
    key,
    {
      term: text(term),
      meetings: texts(meetings),
      lastSeen: text(lastSeen),
      ...(manual === true && { manual }),
    },
  ]
}

/**
 * Moves the terms of earlier versions, which had one vocabulary for all accounts, into the folders of the accounts.
 * `ownersOf` returns the folders to which the terms of these meetings belong.
 */
export function handOverVocabulary(ownersOf: (meetings: string[]) => string[]): void {
  const path = dataPath('vocab', 'terms.json')
  const shared = vocabularyIn(() => path)
  if (!existsSync(path) || !shared.isWhole()) return
  const parts = new Map<string, Record<string, VocabularyTerm>>()
  for (const [key, term] of Object.entries(shared.read().terms)) {
    for (const folder of ownersOf(term.meetings)) parts.set(folder, { ...parts.get(folder), [key]: term })
  }
  for (const [folder, terms] of parts) {
    vocabularyIn(() => join(folder, FILE)).change((own) => {
      // The account may already have newer terms, if an earlier start could not move the old ones. The newer ones win.
      Object.assign(own.terms, { ...terms, ...own.terms })
      prune(own.terms)
    })
  }
  rmSync(path)
}

function keyOf(term: string): string {
  return inOneLine(term.toLowerCase())
}

const EVERYDAY = new Set(
  [
    'meeting|today|tomorrow|next week|project|team|client|customer|user|users|summary|action item|follow up',
    'deadline|budget|plan|review|update|launch|demo',
    '会议|今天|明天|下周|项目|团队|客户|用户|需求|方案|接口|数据|效果|流量|上线|发布|测试|开发|产品|功能|问题',
    '进度|结果|分析|同步|确认|沟通|公司|老板',
  ].flatMap((words) => words.split('|')),
)

/**
 * Returns a term without superfluous spaces, or null for dates, amounts, addresses, everyday words and whole sentences.
 */
export function usableVocabTerm(raw: string): string | null {
  const term = raw.trim().replace(/\s+/g, ' ')
  const isTooLong = CHINESE_CHARACTER.test(term) ? term.length > 12 : term.split(' ').length > 4
  const isUnusable =
    term.length < 2 ||
    term.length > 30 ||
    isTooLong ||
    /^[\d\s:./%$¥€,-]+$/.test(term) ||
    /^https?:|@/.test(term) ||
    EVERYDAY.has(term.toLowerCase())
  return isUnusable ? null : term
}

/**
 * Records the terms that a model has found in a meeting, and returns those that were accepted. Models also invent
 * terms, so one counts only if the transcript has it, or has the misheard words (`seen`) that it stands for.
 */
export function recordMeetingVocabulary(
  meetingId: string,
  candidates: { term?: string; seen?: string }[],
  transcript: string,
): string[] {
  const accepted = termsFoundIn(transcript.toLowerCase(), candidates)
  for (const key of file.read().removed) accepted.delete(key)
  if (accepted.size === 0) return []
  const lastSeen = new Date().toISOString()
  file.change(({ terms }) => {
    for (const [key, term] of accepted) {
      const known = terms[key]
      terms[key] = {
        ...known,
        term: known && !isBetterSpelt(term, known.term) ? known.term : term,
        meetings: [...new Set(known?.meetings).add(meetingId)].slice(-MAX_MEETINGS),
        lastSeen,
      }
    }
    prune(terms)
  })
  return [...accepted.values()]
}

/** Forgets the terms that only a deleted meeting had. */
export function dropTermsOfMeeting(id: string): void {
  file.change(({ terms }) => {
    for (const [key, term] of Object.entries(terms)) {
      if (!term.meetings.includes(id)) continue
      term.meetings = term.meetings.filter((one) => one !== id)
      if (term.meetings.length === 0 && !term.manual) delete terms[key]
    }
  })
}

function termsFoundIn(
  transcript: string,
  candidates: { term?: string; seen?: string }[],
): Map<string, string> {
  const found = new Map<string, string>()
  for (const { term: raw = '', seen = '' } of candidates) {
    if (found.size === MAX_PER_MEETING) break
    const term = usableVocabTerm(raw)
    if (!term || found.has(keyOf(term))) continue
    const heard = seen.trim().toLowerCase()
    const wasSaid = transcript.includes(keyOf(term)) || (heard.length >= 2 && transcript.includes(heard))
    if (wasSaid) found.set(keyOf(term), term)
  }
  return found
}

/** Whether a spelling has capitals and the known one has none, as "Figma" and "figma". */
function isBetterSpelt(term: string, known: string): boolean {
  return /\p{Lu}/u.test(term) && !/\p{Lu}/u.test(known)
}

function prune(terms: Record<string, VocabularyTerm>): void {
  const excess = Object.keys(terms).length - MAX_TERMS
  if (excess <= 0) return
  const oldest = Object.entries(terms)
    .filter(([, { manual }]) => !manual)
    .sort(([, a], [, b]) => byCharacters(a.lastSeen, b.lastSeen))
  for (const [key] of oldest.slice(0, excess)) delete terms[key]
}

/** Adds a term for the user. Returns null when the text can't be a term. */
export function addVocabularyTerm(raw: string): VocabularyTerm | null {
  const term = usableVocabTerm(raw)
  if (!term) return null
  return file.change((vocabulary) => {
    const { terms } = vocabulary
    const key = keyOf(term)
    vocabulary.removed = vocabulary.removed.filter((one) => one !== key)
    const meetings = terms[key]?.meetings ?? []
    const added: VocabularyTerm = { term, meetings, lastSeen: new Date().toISOString(), manual: true }
    terms[key] = added
    return added
  })
}

/** The terms that the user has removed since Ombrel was started, so that they can be restored. */
const restorable = new Map<string, VocabularyTerm>()

/**
 * Removes a term. Returns false when there was no such term. With `forGood`, no meeting brings it back: the user doesn't want it, where
 * otherwise only a speaker has got another name.
 */
export function removeVocabularyTerm(raw: string, { forGood = false } = {}): boolean {
  const key = keyOf(raw)
  const entry = file.read().terms[key]
  if (!entry) return false
  file.change((vocabulary) => {
    delete vocabulary.terms[key]
    if (forGood) vocabulary.removed = [...vocabulary.removed, key].slice(-MAX_TERMS)
  })
  restorable.set(key, entry)
  return true
}

/** Restores a term that was removed. */
export function restoreVocabularyTerm(raw: string): void {
  const key = keyOf(raw)
  const entry = restorable.get(key)
  if (!entry) return
  file.change((vocabulary) => {
    vocabulary.terms[key] ??= entry
    vocabulary.removed = vocabulary.removed.filter((one) => one !== key)
  })
}

/**
 * Returns all terms, the ones seen last first. Only trusted terms may be used to correct a transcript. `entityNames`
 * are the names of people and projects with a page, which are always trusted.
 */
export function vocabularyItems(entityNames: string[] = []): VocabularyListItem[] {
  const names = new Set(entityNames.map(keyOf))
  return Object.values(file.read().terms)
    .sort((a, b) => byCharacters(b.lastSeen, a.lastSeen))
    .map(({ meetings, ...entry }) => ({
      ...entry,
      meetings: meetings.length,
      trusted: entry.manual === true || meetings.length >= 2 || names.has(keyOf(entry.term)),
    }))
}
