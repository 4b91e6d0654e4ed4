// Finds the names of the coding agents in a message. Names in quotations, code, addresses and longer words don't count, since nobody is
// spoken to there.

import type { AgentId } from '../../../../shared/agent-profiles.ts'
import { editDistance } from '../../../../shared/words/edit-distance.ts'

/** Each form in which people write the names, the longer ones first. */
export const NAMES =
  'claude ?code|claude|克劳德|cc|codex ?cli|codex|antigravity|agy|gemini|cursor[ -]?agent|cursor'

export interface NameHit {
  id: AgentId
  /** Where the name begins, with its "@". */
  index: number
  end: number
  /** Whether the name has an "@". */
  at: boolean
}

function idOf(name: string): AgentId {
  if (/^(?:cc$|cl|克)/i.test(name)) return 'claude'
  if (/^co/i.test(name)) return 'codex'
  return /^cu/i.test(name) ? 'cursor' : 'gemini'
}

/** Takes the place of what somebody else may have written, so that the rest keeps its positions. */
const COVER = '\ufffc'

const OTHERS_WORDS: readonly RegExp[] = [
  /```[\s\S]*?(?:```|$)/g,
  /`[^`\n]*`/g,
  /^[ \t]{0,8}>.*$/gm,
  /"[^"\n]*"|“[^“”]*”|「[^「」]*」|『[^『』]*』|《[^《》]*》|«[^«»]*»|(?<=^|[\s:：])['‘][^'‘’\n]*['’](?![a-z])/g,
  /\b(?:https?:\/\/|www\.)[^\s，。；、）]*/gi,
]

/** The message with a sign in place of each character of code, quotations and links. Positions stay the same. */
export function coverOthersWords(text: string): string {
  const cover = (part: string) => COVER.repeat(part.length)
  return OTHERS_WORDS.reduce((own, pattern) => own.replace(pattern, cover), text)
}

/** A slash may stand between two names, as in "claude/codex", but not in a path. */
const NAME_SCAN = new RegExp(`@?(?:${NAMES})(?![\\w\\\\]|[.-][a-z0-9]|/(?!@?(?:${NAMES})(?![\\w/.-])))`, 'gi')

/** A message that speaks to agents names them a few times. */
const MOST_NAMES = 50

/** The names in a message. "cc" and "cursor" are also everyday words: without an "@", they rarely mean an agent. */
export function findNames(text: string): NameHit[] {
  const own = coverOthersWords(text)
  const hits: NameHit[] = []
  for (const { 0: name, index } of own.matchAll(NAME_SCAN)) {
    const isInList = own[index - 1] === '/' && hits.at(-1)?.end === index - 1
    if (!isInList && /[\w./\\@~#$-]/.test(own[index - 1] ?? '')) continue
    const at = name.startsWith('@')
    if (!at && /^cc$/i.test(name)) continue
    if (hits.length === MOST_NAMES) break
    hits.push({ id: idOf(at ? name.slice(1) : name), index, end: index + name.length, at })
  }
  return hits
}

/** Names that are corrected, and how many letters may differ. */
const CORRECTED: readonly [name: string, most: number][] = [
  ['antigravity', 2],
  ['claude', 1],
  ['gemini', 1],
]
const REAL_WORDS = new Set(
  'clause clauses clade clades claudia claudio claudes gemina geminid geminids geminis chaude'.split(' '),
)

/** Corrects misspelt names, such as "cluade". Everything else stays as it is. */
export function fixNameTypos(text: string): string {
  const word = /(?<![a-z0-9_./@-])(@?)([a-z]{5,13})(?![a-z0-9_/@-]|\.[a-z0-9])/gi
  return text.replace(word, (typed: string, at: string, name: string) => {
    const correct = correctName(name.toLowerCase())
    return correct ? at + correct : typed
  })
}

function correctName(word: string): string | null {
  if (REAL_WORDS.has(word) || CORRECTED.some(([name]) => name === word)) return null
  const isNear = ([name, most]: (typeof CORRECTED)[number]) =>
    name[0] === word[0] && Math.abs(name.length - word.length) <= most && editDistance(name, word) <= most
  return CORRECTED.find(isNear)?.[0] ?? null
}
