// Why something about the team was not done, as the user reads it.

import type { TeamResult } from '../../shared/contract/settings.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { GATEWAY_UNREACHED, GATEWAY_UNREACHED_ZH } from '../gateway/online.ts'

/** By the codes of the gateway, and a few of our own. */
const EN = {
  unreached: GATEWAY_UNREACHED,
  unauthorized: 'Sign in to Ombrel first.',
  bad_link: 'That link has no invite in it — copy the whole link from the email.',
  no_teams_yet: "Teams aren't switched on yet — hang tight, this is coming very soon.",
  no_member: "They're no longer in the team.",
  no_invite: "That link doesn't match a team — check it with whoever sent it.",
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
  other: "Ombrel's server couldn't finish that just now — try again in a moment.",
}

type Reason = keyof typeof EN

const ZH: Record<Reason, string> = {
  unreached: GATEWAY_UNREACHED_ZH,
  unauthorized: '请先登录 Ombrel。',
  bad_link: '这个链接里没有邀请——请从邮件中复制完整的链接。',
  no_teams_yet: '团队功能尚未开放——很快就来，敬请期待。',
  no_member: '对方已不在团队中。',
  no_invite: '这个链接没有对应的团队——请向发送链接的人确认。',
  already_in_team: '你已经在一个团队里了——请先退出。',
  no_team: '你还不在任何团队中。',
  admin_only: '只有团队管理员可以这样做。',
  last_admin: '请先把另一位成员设为管理员。',
  invite_expired: '这份邀请已过期——请向管理员要一份新的。',
  bad_domain: '请使用公司的邮箱域名，例如 company.com。',
  domain_taken: '已有团队使用这个域名。',
  rate_limit_exceeded: '操作太快了——请一分钟后再试。',
  email_unverified: '请先验证你的登录邮箱，然后重试。',
  invite_cap: '超出了团队一天可发出的邀请数——请改为分享团队链接。',
  other: 'Ombrel 的服务器刚才没能完成——请稍后重试。',
}

type Refusal = TeamResult<never>

export function refusal(reason: Reason, code?: string): Refusal {
  const texts = resolveUiLanguage() === 'zh' ? ZH : EN
  return { ok: false, error: texts[reason], ...(code && { code }) }
}

export function gatewayRefusal(path: string, status: number, answer: Record<string, unknown>): Refusal {
  const { error, message, detail } = answer
  const code = typeof error === 'string' ? error : `http_${status}`
  if (typeof message === 'string' && message) return { ok: false, error: message, code }
  const missing = status === 404 && whatIsMissing(path, typeof detail === 'string' ? detail : '')
  return refusal(missing || (isReason(code) ? code : 'other'), code)
}

const isReason = (code: string): code is Reason => Object.hasOwn(EN, code)

function whatIsMissing(path: string, detail: string): Reason | null {
  if (detail.includes('unknown provider')) return 'no_teams_yet'
  if (detail.includes('not a member')) return 'no_member'
  return detail.includes('no such invite') || path === '/join' ? 'no_invite' : null
}
