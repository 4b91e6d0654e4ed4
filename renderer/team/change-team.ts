// Changes the user's team, one change at a time. The screens show its expected result at once, and the old state again if the
// change is refused.

import { create } from 'zustand'
import type { TeamMember, TeamResult, TeamView } from '../../src/shared/contract/team.ts'
import { showActionToast } from '../app/toast.tsx'
import { forgetTeam, readTeam, resultOf, useKnownTeam } from './known-team.ts'
import { readMembers } from './member-pages.ts'

/** What a change will have changed when it succeeds. */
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

/** Waits for the change, and then until the team has been loaded again. */
export async function changeTeam<T>(
  request: Promise<TeamResult<T>>,
  expected: Expected = {},
): Promise<TeamResult<T>> {
  useChange.setState({ isBusy: true, expected })
  const answer = await resultOf(request)
  // A refusal with a code often means that somebody else has changed the team since it was loaded.
  if (answer.ok || answer.code) await refreshTeam()
  if (answer.ok && useKnownTeam.getState().problem) forgetTeam()
  useChange.setState(NONE)
  return answer
}

/** Changes the team for a screen that has no place for an error. When the change is refused, shows a toast and returns null. */
export async function changeOrShowError<T>(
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
