// What the user reads when something about their team could not be done.

import type { TeamResult } from '../../shared/contract/team.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { GATEWAY_UNREACHED } from '../gateway/online.ts'

/** The texts for the gateway's error codes, and for a few codes of our own. */
const TEXTS = {
  unreached: GATEWAY_UNREACHED,
  unauthorized: {
    en: 'Sign in to Ombrel first.',
    zh: '请先登录 Ombrel。',
  },
  bad_link: {
    en: 'That link has no invite in it — copy the whole link from the email.',
    zh: '这个链接里没有邀请——请从邮件中复制完整的链接。',
  },
  no_teams_yet: {
    en: "Teams aren't switched on yet — hang tight, this is coming very soon.",
    zh: '团队功能尚未开放——很快就来，敬请期待。',
  },
  no_member: {
    en: "They're no longer in the team.",
    zh: '对方已不在团队中。',
  },
  no_invite: {
    en: "That link doesn't match a team — check it with whoever sent it.",
    zh: '这个链接没有对应的团队——请向发送链接的人确认。',
  },
  already_in_team: {
    en: "You're already in a team — leave it first.",
    zh: '你已经在一个团队里了——请先退出。',
  },
  no_team: {
    en: "You're not in a team yet.",
    zh: '你还不在任何团队中。',
  },
  admin_only: {
    en: 'Only a team admin can do that.',
    zh: '只有团队管理员可以这样做。',
  },
  last_admin: {
    en: 'Make someone else an admin first.',
    zh: '请先把另一位成员设为管理员。',
  },
  invite_expired: {
    en: 'That invite has expired — ask your admin for a new one.',
    zh: '这份邀请已过期——请向管理员要一份新的。',
  },
  bad_domain: {
    en: "Use your company's email domain, like company.com.",
    zh: '请使用公司的邮箱域名，例如 company.com。',
  },
  domain_taken: {
    en: 'A team already uses that domain.',
    zh: '已有团队使用这个域名。',
  },
  rate_limit_exceeded: {
    en: 'A little too fast — try again in a minute.',
    zh: '操作太快了——请一分钟后再试。',
  },
  email_unverified: {
    en: 'Confirm your sign-in email first, then try again.',
    zh: '请先验证你的登录邮箱，然后重试。',
  },
  invite_cap: {
    en: "That's more invites than a team can send in a day — share the team link instead.",
    zh: '超出了团队一天可发出的邀请数——请改为分享团队链接。',
  },
  other: {
    en: "Ombrel's server couldn't finish that just now — try again in a moment.",
    zh: 'Ombrel 的服务器刚才没能完成——请稍后重试。',
  },
} satisfies Record<string, Texts>

/**
 * Derived from the table, so a new entry there is at once a valid reason.
 */
type Reason = keyof typeof TEXTS

/**
 * With `never` as the value type, a refusal fits the result of any team call, whatever that call
 * returns on success.
 */
type Refusal = TeamResult<never>

export function refusal(reason: Reason, code?: string): Refusal {
  // The language is looked up at each call, so a changed setting applies to the next refusal.
  // Without a code the property is left out altogether.
  return { ok: false, error: TEXTS[reason][resolveUiLanguage()], ...(code && { code }) }
}

/**
 * Picks the sentence in a fixed order: the gateway's own message, then what a 404 says is missing,
 * then the error code, then the general text. The code is passed on unchanged even if another
 * reason supplies the text: a 404 with the error "gone" and the detail "not a member" reads as
 * `no_member` but keeps "gone".
 */
export function gatewayRefusal(path: string, status: number, answer: Record<string, unknown>): Refusal {
  const { error, message, detail } = answer
  // An answer without an error code, such as an HTML page with status 502, gets "http_502". That
  // isn't in the table, so the user reads the `other` text.
  const code = typeof error === 'string' ? error : `http_${status}`
  // Shown as it came, whatever the interface language. An empty message falls through to our own
  // texts.
  if (typeof message === 'string' && message) return { ok: false, error: message, code }
  const missing = status === 404 && whatIsMissing(path, typeof detail === 'string' ? detail : '')
  return refusal(missing || (isReason(code) ? code : 'other'), code)
}

/**
 * `hasOwn` rather than `in`, which would also accept inherited names such as "toString".
 */
const isReason = (code: string): code is Reason => Object.hasOwn(TEXTS, code)

/**
 * Returns null when the detail gives no hint, so that a 404 with a known code such as `no_team`
 * still gets the text of that code.
 */
function whatIsMissing(path: string, detail: string): Reason | null {
  if (detail.includes('unknown provider')) return 'no_teams_yet'
  if (detail.includes('not a member')) return 'no_member'
  // `path` is the part after `/v1/org`. A 404 for `/join` means an unknown invitation even if the
  // body is empty.
  return detail.includes('no such invite') || path === '/join' ? 'no_invite' : null
}
