// The text beside the search field that says how many members are shown: "1–20 of 45", "1 match".

import { counted } from '../../../src/shared/counts.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import type { MemberPage } from '../member-pages.ts'

const TEXTS = {
  en: {
    loading: 'Loading…',
    nobody: 'No one yet',
    noMatch: 'No matches',
    matches: (count: number) => counted(count, 'match', 'matches'),
    someMatches: (from: number, to: number) => `${from}–${to} of the matches`,
    some: (from: number, to: number, total: number) => `${from}–${to} of ${total}`,
  },
  zh: {
    loading: '加载中…',
    nobody: '还没有人',
    noMatch: '没有匹配的人',
    matches: (count: number) => `匹配 ${count} 人`,
    someMatches: (from: number, to: number) => `匹配结果第 ${from}–${to} 人`,
    some: (from: number, to: number, total: number) => `第 ${from}–${to} 人，共 ${total} 人`,
  },
}

/**
 * The order of the checks matters: loading comes before any count, and an empty page is caught
 * before a range is built, which would otherwise read "1–0". Without a search, an offset of 20
 * with 20 members and a total of 45 gives "21–40 of 45".
 */
export function memberCount(
  { members, total, hasMore, search, offset, isLoading }: MemberPage,
  language: InterfaceLanguage,
): string {
  const texts = TEXTS[language]
  if (isLoading) return texts.loading
  if (!search && total === 0) return texts.nobody
  if (members.length === 0) return texts.noMatch
  const [from, to] = [offset + 1, offset + members.length]
  if (!search) return texts.some(from, to, total)
  // A search doesn't use `total`. The number of matches is known only when one page holds them
  // all; otherwise just the range is given.
  return hasMore || offset > 0 ? texts.someMatches(from, to) : texts.matches(members.length)
}
