// Finds the names of the coding agents in a message. Names in quotations, pasted texts, code, addresses and longer words
// don't count, since nobody is spoken to there.

import type { AgentId } from '../../../../shared/agent-profiles.ts'

/** Each form in which people write the names, the longer ones first. */
export const NAMES = 'claude ?code|claude|cc|codex ?cli|codex|antigravity|agy|gemini|cursor[ -]?agent|cursor'

export interface NameHit {
  id: AgentId
  /** Where the name begins, with its "@". */
  index: number
  end: number
  /** Whether the name has an "@". */
  at: boolean
}

function idOf(name: string): AgentId {
  if (/^c(?:c$|l)/i.test(name)) return 'claude'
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
/**
 * Everything after "Translate: …" or "Reply to this mail: …", and after the head of a mail or of a chat message, was probably
 * written by somebody else.
 */
const PASTED =
  /(?:\b(?:translate|summari[sz]e|sum up|proofread|rephrase|reply to|answer|explain|what does|mean(?:s|ing)?|(?:e-?mail|message|article|post|text|thread|quote)s?)\b|翻译|翻譯|总结|總結|润色|潤色|改写|改寫|解释|解釋|回复|回覆|什么意思|邮件|郵件|消息|文章|原文|原话|这段话|这句话)[^:：\n]{0,60}[:：]([\s\S]*)|^[ \t]{0,8}(?:from|subject|发件人|寄件人|主题|主題)[ \t]{0,8}[:：][\s\S]*|^[^\n:]{1,40}[ [(]\d{1,2}:\d\d(?: ?[AP]M)?[\])]?[ \t]{0,8}\r?\n(?=\S)[\s\S]*/im

/** The message with a sign in place of each character that isn't a word of the user's own. Positions stay the same. */
export function coverOthersWords(text: string): string {
  const cover = (part: string) => COVER.repeat(part.length)
  let own = text
  for (const pattern of OTHERS_WORDS) own = own.replace(pattern, cover)
  return own.replace(PASTED, (all: string, pasted?: string) =>
    // The request before the colon is the user's own.
    pasted === undefined ? cover(all) : all.slice(0, all.length - pasted.length) + cover(pasted),
  )
}

/** A slash may stand between two names, as in "claude/codex", but not in a path. */
const NAME_SCAN = new RegExp(`@?(?:${NAMES})(?![\\w\\\\]|[.-][a-z0-9]|/(?!@?(?:${NAMES})(?![\\w/.-])))`, 'gi')

/** A message that speaks to agents names them a few times. */
const MOST_NAMES = 50

/** The names in a text of the user's own, including "cursor" and "cc", which are also everyday words. */
export function findNames(own: string): NameHit[] {
  const hits: NameHit[] = []
  for (const { 0: name, index } of own.matchAll(NAME_SCAN)) {
    const isInList = own[index - 1] === '/' && hits.at(-1)?.end === index - 1
    if (!isInList && /[\w./\\@~#$-]/.test(own[index - 1] ?? '')) continue
    const at = name.startsWith('@')
    const end = index + name.length
    if (!at && isPerson(own, name, index, end)) continue
    if (hits.length === MOST_NAMES) break
    hits.push({ id: idOf(at ? name.slice(1) : name), index, end, at })
  }
  return hits
}

/** Whether this is somebody with the first name Claude, such as "Claude Monet" or "Jean Claude". */
function isPerson(own: string, name: string, index: number, end: number): boolean {
  if (name !== 'Claude') return false
  const surname = /^ \p{Lu}\p{Ll}+/u.exec(own.slice(end, end + 40))
  return (
    (surname !== null && !/^ (?:Code|Please|Can|Could)$/.test(surname[0])) ||
    /\b(?:Jean|Marie|Mr|Mrs|Ms|Dr|Uncle|Aunt|Monsieur|Madame)\.?[ -]$/.test(
      own.slice(Math.max(0, index - 12), index),
    )
  )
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

/** How many letters have to be added, removed, replaced or swapped with their neighbour to turn one word into the other. */
function editDistance(one: string, other: string): number {
  const rows = [Array.from({ length: other.length + 1 }, (_, at) => at)]
  for (let i = 1; i <= one.length; i++) {
    const row = [i]
    for (let j = 1; j <= other.length; j++) {
      const isSame = one[i - 1] === other[j - 1]
      const isSwapped = i > 1 && j > 1 && one[i - 1] === other[j - 2] && one[i - 2] === other[j - 1]
      row[j] = Math.min(
        rows[i - 1]![j]! + 1,
        row[j - 1]! + 1,
        rows[i - 1]![j - 1]! + (isSame ? 0 : 1),
        isSwapped ? rows[i - 2]![j - 2]! + 1 : Number.POSITIVE_INFINITY,
      )
    }
    rows.push(row)
  }
  return rows[one.length]![other.length]!
}
