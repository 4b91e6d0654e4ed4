// What looks real while the stand-ins are in use, and isn't. Ombrel itself doesn't know about them. So all new users are told where
// they pass: in the terminal, on the page on which they sign in, and in Help.

import type { Texts } from '../src/shared/interface-language.ts'
import { say } from './machine-language.ts'

const RECORDINGS: Texts = {
  en: 'Recordings and dictations are samples: Ombrel doesn’t hear you.',
  zh: '录音和听写都是示例，Ombrel 听不到你说话。',
}
const CALENDAR: Texts = {
  en: 'The meetings in your calendar are samples, too.',
  zh: '日历里的会议也是示例。',
}
const MAILS: Texts = {
  en: 'Emails reach nobody: they stay on this machine.',
  zh: '发出的邮件都留在这台电脑上，对方收不到。',
}
/** With the real tool for Gmail, other mails do reach people. */
const OWN_MAILS: Texts = {
  en: 'Invitations and meeting notes reach nobody: they stay on this machine.',
  zh: '发出的邀请和会议纪要都留在这台电脑上，对方收不到。',
}
const MODEL: Texts = {
  en: 'The built-in model is no language model: it writes by rules.',
  zh: '内置模型不是语言模型，只按规则回答。',
}

const SEARCH: Texts = {
  en: 'The search by meaning knows only a few synonyms: otherwise, it compares letters.',
  zh: '语义搜索只认得几个近义词，其他内容只按字比对。',
}

/** One sentence for each matter in which a stand-in is in use, and no program that the environment names. */
export function notReal(usesGateway = true): string[] {
  const { OMBREL_DAEMON_BIN, OMBREL_RESOURCES, OMBREL_MODEL_URL, OMBREL_MODEL_HUB_URL } = process.env
  const told = [
    !OMBREL_DAEMON_BIN && RECORDINGS,
    !OMBREL_DAEMON_BIN && CALENDAR,
    usesGateway && (OMBREL_RESOURCES ? OWN_MAILS : MAILS),
    usesGateway && !OMBREL_MODEL_URL && MODEL,
    !OMBREL_MODEL_HUB_URL && SEARCH,
  ]
  return told.filter((texts) => texts !== false).map(say)
}
