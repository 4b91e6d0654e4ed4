// The members of the team, one page at a time. The first page comes with the team (`known-team.ts`). Further pages and the results
// of a search are loaded here.

import { create } from 'zustand'
import type { TeamMember, TeamMembersPage, TeamView } from '../../src/shared/contract/team.ts'
import { inOrder } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'
import { resultOf } from './known-team.ts'

/** The number of members on a page. The core asks the gateway for as many. */
const PAGE_SIZE = 20
/** A search begins when the user has not typed for this long. */
const REST_MS = 220

interface MemberSearch {
  /** The text in the search field. */
  typed: string
  offset: number
  /** The last answer, and the question to which it belongs. Null for the first page without a search. */
  answer: (TeamMembersPage & { search: string; offset: number }) | null
  hasFailed: boolean
}

const FIRST_PAGE: MemberSearch = { typed: '', offset: 0, answer: null, hasFailed: false }

export const useMemberSearch = create(() => FIRST_PAGE)

const begin = inOrder()
let resting: ReturnType<typeof setTimeout> | undefined

export function searchMembers(typed: string): void {
  const search = typed.trim()
  const isSame = search === useMemberSearch.getState().typed.trim()
  useMemberSearch.setState(isSame ? { typed } : { typed, offset: 0, hasFailed: false })
  if (isSame) return
  clearTimeout(resting)
  // When the user empties the field, everybody shows again at once.
  if (search) resting = setTimeout(() => void readMembers(), REST_MS)
  else void readMembers()
}

export function turnPage(by: 1 | -1): void {
  const offset = Math.max(0, useMemberSearch.getState().offset + by * PAGE_SIZE)
  useMemberSearch.setState({ offset, hasFailed: false })
  void readMembers()
}

export function showFirstPage(): void {
  clearTimeout(resting)
  useMemberSearch.setState(FIRST_PAGE)
}

/** Loads the members that the search and the page number ask for. */
export async function readMembers(): Promise<void> {
  clearTimeout(resting)
  const isInOrder = begin()
  const { search, offset } = placeOf(useMemberSearch.getState())
  if (!search && offset === 0) return useMemberSearch.setState({ answer: null, hasFailed: false })

  const result = await resultOf(ombrel.team.members(search, offset))
  const now = placeOf(useMemberSearch.getState())
  if (now.search !== search || now.offset !== offset || !isInOrder()) return
  if (!result.ok) return useMemberSearch.setState({ hasFailed: true })
  const { items, total } = result.value
  if (items.length === 0 && offset > 0) {
    // The last member on this page has left the team.
    const lastPage = Math.floor(Math.max(0, total - 1) / PAGE_SIZE) * PAGE_SIZE
    useMemberSearch.setState({ offset: Math.min(lastPage, offset - PAGE_SIZE) })
    return readMembers()
  }
  useMemberSearch.setState({ answer: { ...result.value, search, offset }, hasFailed: false })
}

const placeOf = ({ typed, offset }: MemberSearch) => ({ search: typed.trim(), offset })

export interface MemberPage {
  members: TeamMember[]
  /** The number of all members, or of all who match the search. */
  total: number
  hasMore: boolean
  search: string
  offset: number
  /** Another page or search is still loading, and this page stays until then. */
  isLoading: boolean
}

export function pageOf(view: TeamView, sought: MemberSearch): MemberPage {
  const { search, offset, items, total, more } = sought.answer ?? firstPageOf(view)
  const wanted = placeOf(sought)
  const isLoading = wanted.search !== search || wanted.offset !== offset
  return { members: items, total, hasMore: more, search, offset, isLoading }
}

function firstPageOf({ team, members: items = [], members_more: more = false }: TeamView) {
  return { search: '', offset: 0, items, total: team?.members_count ?? items.length, more }
}
