// What the user reads about a share: whom it has reached, and how long its links work.

import type { SharePerson, ShareRecord } from '../../src/shared/contract/share.ts'
import { shortDateIn } from '../../src/shared/dates/day-labels.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'

/** What toasts say once a share has changed. */
export const SHARE_CHANGES = {
  en: { updated: 'Shared copy updated', stopped: 'Stopped sharing' },
  zh: { updated: '分享的副本已更新', stopped: '已停止分享' },
}

const TEXTS = {
  en: {
    kept: (day: string) => `${day} (as set)`,
    never: 'never',
    inDays: (days: number) => `in ${days} days`,
    opened: (day: string) => `Opened ${day}`,
    hasOmbrel: 'Has Ombrel',
    emailSent: 'Email sent',
    notEmailed: 'Not emailed yet',
    notSent: (advice: string) => `Email not sent — ${advice}`,
    sendLink: 'copy the link and send it yourself',
  },
  zh: {
    kept: (day: string) => `${day}（已设置）`,
    never: '永久有效',
    inDays: (days: number) => `${days} 天后失效`,
    opened: (day: string) => `${day}打开过`,
    hasOmbrel: '在用 Ombrel',
    emailSent: '邮件已发送',
    notEmailed: '还没有发邮件',
    notSent: (advice: string) => `邮件没有发出——${advice}`,
    sendLink: '请复制链接自己发给对方',
  },
}

/** After how many days the links stop working. */
export const EXPIRY_DAYS = { never: null, '7': 7, '30': 30, '90': 90 }
export type Expiry = 'keep' | keyof typeof EXPIRY_DAYS

export function expiryChoices(
  record: ShareRecord | null,
  language: InterfaceLanguage,
): { value: Expiry; label: string }[] {
  const texts = TEXTS[language]
  const kept = record?.expiresAt && {
    value: 'keep' as const,
    label: texts.kept(shortDateIn(language, record.expiresAt)),
  }
  return [
    ...(kept ? [kept] : []),
    { value: 'never', label: texts.never },
    { value: '7', label: texts.inDays(7) },
    { value: '30', label: texts.inDays(30) },
    { value: '90', label: texts.inDays(90) },
  ]
}

interface PersonState {
  text: string
  tone: 'good' | 'muted' | 'danger'
}

/** Says whether the email to somebody was sent, and whether they have opened the link. */
export function personState(
  person: SharePerson,
  language: InterfaceLanguage,
  isEmailOnly = false,
): PersonState {
  const texts = TEXTS[language]
  const { openedAt, installed, sentAt, sendError } = person
  if (openedAt) return { text: texts.opened(shortDateIn(language, openedAt)), tone: 'good' }
  if (installed) return { text: texts.hasOmbrel, tone: 'good' }
  if (sentAt) return { text: texts.emailSent, tone: 'muted' }
  if (!sendError) return { text: texts.notEmailed, tone: 'danger' }
  const advice = isEmailOnly ? sendError : texts.sendLink
  return { text: texts.notSent(advice), tone: 'danger' }
}
