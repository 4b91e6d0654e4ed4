// Changes of the team, one at a time. What a change will have brought about shows while it is under way; when it was
// refused, all is as it was.

import { create } from 'zustand'
import type { TeamMember, TeamResult, TeamView } from '../../src/shared/contract/settings.ts'
import { showActionToast } from '../app/toast.tsx'
import { answered, forgetTeam, readTeam, useKnownTeam } from './known-team.ts'
import { readMembers } from './member-pages.ts'

/** What will be different. */
export interface Expected {
  team?: { name?: string; auto_join_domain?: string | null }
  role?: { userId: string; role: string }
  /** The id of a member, or of an invitation. */
  gone?: string
}

interface Change {
  isBusy: boolean
  expected: Expected
}

const NONE: Change = { isBusy: false, expected: {} }

export const useChange = create(() => NONE)
export const useBusy = () => useChange(({ isBusy }) => isBusy)

/** Answers once the team has been read again. */
export async function changeTeam<T>(
  request: Promise<TeamResult<T>>,
  expected: Expected = {},
): Promise<TeamResult<T>> {
  useChange.setState({ isBusy: true, expected })
  const answer = await answered(request)
  // What is refused was often offered because somebody else has changed the team since it was read.
  if (answer.ok || answer.code) await refreshTeam()
  if (answer.ok && useKnownTeam.getState().problem) forgetTeam()
  useChange.setState(NONE)
  return answer
}

/** For a screen that has no place for a refusal: the answer, or null when a toast had to tell why there is none. */
export async function changeOrSay<T>(
  request: Promise<TeamResult<T>>,
  expected?: Expected,
): Promise<T | null> {
  const answer = await changeTeam(request, expected)
  if (answer.ok) return answer.value
  showActionToast(answer.error, 'error')
  return null
}

export async function refreshTeam(): Promise<void> {
  await Promise.all([readTeam(), readMembers()])
}

export function withChange(view: TeamView, { team, gone }: Expected): TeamView {
  if (!view.team) return view
  return {
    ...view,
    team: { ...view.team, ...team },
    pending: view.pending?.filter((invite) => invite.id !== gone),
  }
}

export function membersWithChange(members: TeamMember[], { role, gone }: Expected): TeamMember[] {
  return members
    .filter((member) => member.user_id !== gone)
    .map((member) => (member.user_id === role?.userId ? { ...member, role: role.role } : member))
}
