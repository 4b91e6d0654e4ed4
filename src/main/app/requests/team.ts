/*
 * Answers a page's requests about the team: its members, their roles and its invites. What a page
 * sends is put through the readers of `untrusted.ts` and then handed to the account code. Joining
 * and leaving also go through `tellTeamChanged`, which tells the main window.
 */
import type { TeamRequests, TeamResult } from '../../../shared/contract/team.ts'
import { number, onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import {
  createTeam,
  getTeam,
  inviteToTeam,
  joinTeam,
  leaveTeam,
  peekTeam,
  removeMember,
  revokeInvite,
  setMemberRole,
  teamMembers,
  updateTeam,
} from '../../account/team.ts'
import { sendToMainWindowQuiet } from '../../windows/main-window.ts'
import type { HandlersOf } from './handlers.ts'

export const teamHandlers: HandlersOf<TeamRequests> = {
  'team:get': getTeam,
  'team:create': (input) => {
    const { name, autoJoinDomain } = record(input)
    // An empty domain is passed on as undefined, so `createTeam` gets either a domain with
    // characters in it or none.
    return createTeam(text(name), text(autoJoinDomain) || undefined)
  },
  'team:join': async (linkOrToken) => tellTeamChanged(await joinTeam(onlyText(linkOrToken) ?? '')),
  'team:peek': (linkOrToken) => peekTeam(onlyText(linkOrToken) ?? ''),
  'team:revokeInvite': (id) => revokeInvite(text(id)),
  'team:members': (input) => teamMembers(text(record(input).q), number(record(input).offset)),
  'team:update': (patch) => updateTeam(record(patch)),
  'team:invite': (emails) => inviteToTeam(texts(emails)),
  'team:setRole': (input) => setMemberRole(text(record(input).userId), text(record(input).role)),
  'team:remove': (userId) => removeMember(text(userId)),
  'team:leave': async () => tellTeamChanged(await leaveTeam()),
}

/** Makes the main window read the team and the account again, without bringing it forward. */
function tellTeamChanged<T>(result: TeamResult<T>): TeamResult<T> {
  // A join or leave that failed sends no message, and the caller gets its result unchanged either
  // way.
  if (result.ok) sendToMainWindowQuiet('connections-changed')
  return result
}
