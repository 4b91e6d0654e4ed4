// The user's team, which the gateway keeps.

import type {
  SentInvites,
  TeamMembersPage,
  TeamOffer,
  TeamResult,
  TeamView,
} from '../../shared/contract/team.ts'
import { gatewayFetch } from '../gateway/gateway.ts'
import { replyOf } from '../gateway/reply.ts'
import { gatewayRefusal, refusal } from './team-refusals.ts'

/**
 * The page size is fixed here. Callers move through the list by `offset`, which counts members,
 * not pages.
 */
const MEMBERS_A_PAGE = 20

export function getTeam(): Promise<TeamResult<TeamView>> {
  return call('')
}

export function createTeam(name: string, autoJoinDomain?: string): Promise<TeamResult<TeamView>> {
  // An empty domain is left out of the request like a missing one.
  return call('', 'POST', autoJoinDomain ? { name, auto_join_domain: autoJoinDomain } : { name })
}

/** Describes the team behind an invitation without accepting it. */
export function peekTeam(linkOrToken: string): Promise<TeamResult<TeamOffer>> {
  // `dry_run` also makes `call` treat this POST as a question, so an empty answer is a refusal and
  // not an offer without content.
  return answerInvitation(linkOrToken, { dry_run: true })
}

export function joinTeam(linkOrToken: string): Promise<TeamResult<TeamOffer>> {
  return answerInvitation(linkOrToken, {})
}

export function teamMembers(search: string, offset: number): Promise<TeamResult<TeamMembersPage>> {
  // The offset becomes a whole number of at least 0: 12.9 gives 12, and -3.7 gives 0.
  const from = Math.max(0, Math.floor(offset))
  return call(`/members?q=${encodeURIComponent(search)}&offset=${from}&limit=${MEMBERS_A_PAGE}`)
}

export function updateTeam(patch: Record<string, unknown>): Promise<TeamResult<TeamView>> {
  return call('', 'PATCH', patch)
}

export function inviteToTeam(emails: string[]): Promise<TeamResult<SentInvites>> {
  return call('/invites', 'POST', { emails })
}

export function revokeInvite(id: string): Promise<TeamResult> {
  // Encoded so that a "/" in the id stays within its path segment: "u/1" becomes "u%2F1".
  return call(`/invites/${encodeURIComponent(id)}`, 'DELETE')
}

export function setMemberRole(userId: string, role: string): Promise<TeamResult> {
  return call(`/members/${encodeURIComponent(userId)}`, 'PATCH', { role })
}

export function removeMember(userId: string): Promise<TeamResult> {
  return call(`/members/${encodeURIComponent(userId)}`, 'DELETE')
}

export function leaveTeam(): Promise<TeamResult> {
  return call('/leave', 'POST')
}

async function answerInvitation(
  linkOrToken: string,
  options: Record<string, unknown>,
): Promise<TeamResult<TeamOffer>> {
  const token = tokenFrom(linkOrToken)
  // A link without a token is refused before any request. Empty input isn't, so it reaches the
  // gateway with an empty token.
  if (!token && linkOrToken.trim()) return refusal('bad_link', 'bad_link')
  return call('/join', 'POST', { token, ...options })
}

/** Returns the token of an invitation. People paste the whole link from the email or only the token. */
function tokenFrom(linkOrToken: string): string {
  const text = linkOrToken.trim()
  // `URL.parse` returns null for text that isn't an address, where the `URL` constructor would
  // throw.
  const link = URL.parse(text)
  return link ? (link.searchParams.get('token') ?? '') : text
}

/**
 * Sends one request below `/v1/org` and turns every outcome handled here, including a failed
 * connection, into a `TeamResult`, so callers check `ok` instead of catching network errors. `T`
 * is the caller's claim about the answer, which isn't checked against it.
 */
async function call<T>(path: string, method = 'GET', body?: Record<string, unknown>): Promise<TeamResult<T>> {
  // Without a body this is undefined, and spreading it below adds neither headers nor body.
  const sent = body && { headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) }
  let response: Response
  try {
    response = await gatewayFetch(`/v1/org${path}`, { method, ...sent })
  } catch {
    return refusal('unreached')
  }
  // Decided before the body is read, so a message from the gateway can't replace the request to
  // sign in.
  if (response.status === 401) return refusal('unauthorized', 'unauthorized')
  const answer = await replyOf(response)
  // The status alone tells that a change was made. The answer to a question needs content: an incomplete one must not
  // be taken for "you're in no team".
  const isQuestion = method === 'GET' || body?.dry_run
  // A change may be confirmed by an empty object, but not by a missing answer: null fails for both
  // kinds of request.
  const isAnswered = answer && !(isQuestion && Object.keys(answer).length === 0)
  // A successful status with unusable content reads to the user like a failed connection.
  if (response.ok) return isAnswered ? { ok: true, value: answer as T } : refusal('unreached')
  return gatewayRefusal(path, response.status, answer ?? {})
}
