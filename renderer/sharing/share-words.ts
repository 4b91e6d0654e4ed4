// What the user reads about a share: whom it has reached, and how long its links work.

import type { SharePerson, ShareRecord } from '../../src/shared/contract/share.ts'
import { counted } from '../../src/shared/counts.ts'
import { shortDateIn } from '../../src/shared/dates/day-labels.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'

export const STOPPED = { en: 'Stopped sharing', zh: '已停止分享' }

const TEXTS = {
  en: {
    updated: 'Shared copy updated',
    leftOut: (pictures: number) =>
      `The copy lacks ${counted(pictures, 'picture')} of this page. It has room for 6, each up to 2 MB.`,
    kept: (day: string) => `${day} (as set)`,
    never: 'never',
    inDays: (days: number) => `in ${days} days`,
    opened: (day: string) => `Opened ${day}`,
    hasOmbrel: 'Has Ombrel',
    emailSent: 'Email sent',
    mayHaveIt: 'May have it — the connection broke',
    notEmailed: 'Not emailed yet',
    notSent: (advice: string) => `Email not sent — ${advice}`,
    sendLink: 'copy the link and send it yourself',
  },
  zh: {
    updated: '分享的副本已更新',
    leftOut: (pictures: number) => `副本里少了这个页面的 ${pictures} 张图片：最多放 6 张，每张不超过 2 MB。`,
    kept: (day: string) => `${day}（已设置）`,
    never: '永久有效',
    inDays: (days: number) => `${days} 天后失效`,
    opened: (day: string) => `${day}打开过`,
    hasOmbrel: '在用 Ombrel',
    emailSent: '邮件已发送',
    mayHaveIt: '可能已收到——发送时网络断开',
    notEmailed: '还没有发邮件',
    notSent: (advice: string) => `邮件没有发出——${advice}`,
    sendLink: '请复制链接自己发给对方',
  },
}

/** Says which pictures of a page its readers don't see, or nothing if they see all. */
export function leftOutOf({ picturesLeftOut }: ShareRecord, language: InterfaceLanguage): string {
  return picturesLeftOut ? TEXTS[language].leftOut(picturesLeftOut) : ''
}

/** What a toast says once everybody has the present version. */
export function updatedWords(record: ShareRecord, language: InterfaceLanguage): string {
  return leftOutOf(record, language) || TEXTS[language].updated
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
  const { openedAt, installed, isUnsure, sentAt, sendError } = person
  if (openedAt) return { text: texts.opened(shortDateIn(language, openedAt)), tone: 'good' }
  if (installed) return { text: texts.hasOmbrel, tone: 'good' }
  if (isUnsure) return { text: texts.mayHaveIt, tone: 'danger' }
  if (sentAt) return { text: texts.emailSent, tone: 'muted' }
  if (!sendError) return { text: texts.notEmailed, tone: 'danger' }
  const advice = isEmailOnly ? sendError : texts.sendLink
  return { text: texts.notSent(advice), tone: 'danger' }
}
