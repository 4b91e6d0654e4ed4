import type {
  SentInvites,
  TeamMembersPage,
  TeamOffer,
  TeamResult,
  TeamView,
} from '../../shared/contract/settings.ts'
import { record } from '../../shared/untrusted.ts'
import { gatewayFetch } from '../gateway/gateway.ts'
import { GATEWAY_UNREACHED } from '../gateway/online.ts'

const MEMBERS_A_PAGE = 20

const OFFLINE: TeamResult<never> = {
  ok: false,
  error: GATEWAY_UNREACHED,
}
const SIGNED_OUT: TeamResult<never> = { ok: false, error: 'Sign in to Ombrel first.', code: 'unauthorized' }
const BAD_LINK: TeamResult<never> = {
  ok: false,
  error: 'That link has no invite in it — copy the whole link from the email.',
  code: 'bad_link',
}

const REFUSALS: Record<string, string> = {
  already_in_team: "You're already in a team — leave it first.",
  no_team: "You're not in a team yet.",
  admin_only: 'Only a team admin can do that.',
  last_admin: 'Make someone else an admin first.',
  invite_expired: 'That invite has expired — ask your admin for a new one.',
  bad_domain: "Use your company's email domain, like company.com.",
  domain_taken: 'A team already uses that domain.',
  rate_limit_exceeded: 'A little too fast — try again in a minute.',
  email_unverified: 'Confirm your sign-in email first, then try again.',
  invite_cap: "That's more invites than a team can send in a day — share the team link instead.",
}
const OTHER_REFUSAL = "Ombrel's server couldn't finish that just now — try again in a moment."

export function getTeam(): Promise<TeamResult<TeamView>> {
  return call('')
}

export function createTeam(name: string, autoJoinDomain?: string): Promise<TeamResult<TeamView>> {
  return call('', 'POST', autoJoinDomain ? { name, auto_join_domain: autoJoinDomain } : { name })
}

/** Describes the team behind an invitation without accepting it. */
export function peekTeam(linkOrToken: string): Promise<TeamResult<TeamOffer>> {
  return answerInvitation(linkOrToken, { dry_run: true })
}

export function joinTeam(linkOrToken: string): Promise<TeamResult<TeamOffer>> {
  return answerInvitation(linkOrToken, {})
}

export function teamMembers(
  search: string,
  offset: number,
  limit = MEMBERS_A_PAGE,
): Promise<TeamResult<TeamMembersPage>> {
  const from = Math.max(0, Math.floor(offset))
  return call(`/members?q=${encodeURIComponent(search)}&offset=${from}&limit=${limit}`)
}

export function updateTeam(patch: Record<string, unknown>): Promise<TeamResult<TeamView>> {
  return call('', 'PATCH', patch)
}

export function inviteToTeam(emails: string[]): Promise<TeamResult<SentInvites>> {
  return call('/invites', 'POST', { emails })
}

export function revokeInvite(id: string): Promise<TeamResult> {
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
  if (!token && linkOrToken.trim()) return BAD_LINK
  return call('/join', 'POST', { token, ...options })
}

/** People paste the whole link of the e-mail or only the token in it. */
function tokenFrom(linkOrToken: string): string {
  const text = linkOrToken.trim()
  const link = URL.parse(text)
  return link ? (link.searchParams.get('token') ?? '') : text
}

async function call<T>(path: string, method = 'GET', body?: Record<string, unknown>): Promise<TeamResult<T>> {
  const sent = body && { headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) }
  let response: Response
  try {
    response = await gatewayFetch(`/v1/org${path}`, { method, ...sent })
  } catch {
    return OFFLINE
  }
  if (response.status === 401) return SIGNED_OUT
  const answer = record(await response.json().catch(() => null))
  return response.ok ? { ok: true, value: answer as T } : refusal(path, response.status, answer)
}

function refusal(path: string, status: number, answer: Record<string, unknown>): TeamResult<never> {
  const code = typeof answer.error === 'string' ? answer.error : `http_${status}`
  if (typeof answer.message === 'string') return { ok: false, error: answer.message, code }
  const detail = typeof answer.detail === 'string' ? answer.detail : ''
  const error = (status === 404 && missingText(path, detail)) || REFUSALS[code] || OTHER_REFUSAL
  return { ok: false, error, code }
}

function missingText(path: string, detail: string): string | null {
  if (detail.includes('unknown provider')) {
    return "Teams aren't switched on yet — hang tight, this is coming very soon."
  }
  if (detail.includes('not a member')) return "They're no longer in the team."
  if (detail.includes('no such invite') || path === '/join') {
    return "That link doesn't match a team — check it with whoever sent it."
  }
  return null
}
