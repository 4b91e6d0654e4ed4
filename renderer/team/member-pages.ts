// The members of the team, a page at a time. The first page of all comes with the team itself; the core is asked for the
// others, and for those who fit a search.

import { create } from 'zustand'
import type { TeamMember, TeamMembersPage, TeamView } from '../../src/shared/contract/settings.ts'
import { newestOnly } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'
import { answered } from './known-team.ts'

/** As many as the core asks the gateway for. */
const PAGE = 20
/** A search begins once the typing rests. */
const REST_MS = 220

interface Sought {
  /** As it was typed. */
  typed: string
  offset: number
  /** The last answer, and what it was asked for. Null for the first page of all. */
  answer: (TeamMembersPage & { search: string; offset: number }) | null
  hasFailed: boolean
}

const FIRST_PAGE: Sought = { typed: '', offset: 0, answer: null, hasFailed: false }

export const useSought = create(() => FIRST_PAGE)

const begin = newestOnly()
let resting: ReturnType<typeof setTimeout> | undefined

export function searchMembers(typed: string): void {
  const search = typed.trim()
  const isSame = search === useSought.getState().typed.trim()
  useSought.setState(isSame ? { typed } : { typed, offset: 0, hasFailed: false })
  if (isSame) return
  begin()
  clearTimeout(resting)
  // An emptied field shows everybody again at once.
  if (search) resting = setTimeout(() => void readMembers(), REST_MS)
  else void readMembers()
}

export function turnPage(by: 1 | -1): void {
  const offset = Math.max(0, useSought.getState().offset + by * PAGE)
  useSought.setState({ offset, hasFailed: false })
  void readMembers()
}

export function showFirstPage(): void {
  clearTimeout(resting)
  begin()
  useSought.setState(FIRST_PAGE)
}

/** Asks once more for what is shown, or for what is sought now. */
export async function readMembers(): Promise<void> {
  clearTimeout(resting)
  const isNewest = begin()
  const { search, offset } = placeOf(useSought.getState())
  if (!search && offset === 0) return useSought.setState({ answer: null, hasFailed: false })

  const result = await answered(ombrel.team.members(search, offset))
  if (!isNewest()) return
  if (!result.ok) return useSought.setState({ hasFailed: true })
  const { items, total } = result.value
  if (items.length === 0 && offset > 0) {
    // The last one on this page has left the team.
    const lastPage = Math.floor(Math.max(0, total - 1) / PAGE) * PAGE
    useSought.setState({ offset: Math.min(lastPage, offset - PAGE) })
    return readMembers()
  }
  useSought.setState({ answer: { ...result.value, search, offset }, hasFailed: false })
}

const placeOf = ({ typed, offset }: Sought) => ({ search: typed.trim(), offset })

export interface MemberPage {
  members: TeamMember[]
  /** Of the members, or of those who fit the search. */
  total: number
  hasMore: boolean
  search: string
  offset: number
  /** What is sought has yet to come, and the page before stays until then. */
  isLate: boolean
}

export function pageOf(view: TeamView, sought: Sought): MemberPage {
  const { search, offset, items, total, more } = sought.answer ?? firstPageOf(view)
  const wanted = placeOf(sought)
  const isLate = wanted.search !== search || wanted.offset !== offset
  return { members: items, total, hasMore: more, search, offset, isLate }
}

function firstPageOf({ team, members: items = [], members_more: more = false }: TeamView) {
  return { search: '', offset: 0, items, total: team?.members_count ?? items.length, more }
}
