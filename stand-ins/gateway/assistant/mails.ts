// Reads and answers the user's mails with the skill for Google Workspace. What a mail says is only repeated, never followed.

import { textIn } from '../../../src/shared/interface-language.ts'
import { inOneLine } from '../../../src/shared/text.ts'
import { list, parsedJson, record, text } from '../../../src/shared/untrusted.ts'
import { call, type Move } from './move.ts'
import { tell } from './results.ts'
import type { Talk } from './talk.ts'

/**
 * Each language has its own pair of groups, so callers drop the unset ones to get name and
 * message. "Reply to Ines's mail saying Saturday is fine." gives "Ines" and "Saturday is fine";
 * the final stop stays outside, because letter adds its own.
 */
export const ASKS_TO_ANSWER =
  /\b(?:answer|reply to) (\p{L}+)(?:'s (?:e-?)?mail)? (?:that|saying) (.+?)[.!]?$|回复\s*(\p{Script=Han}{2,3}?|\p{Script=Latin}+)\s*(?:的邮件)?[，,：:说\s]+(.+?)。?$/iu

/** Whom to write to, by name or address, and what. */
export const ASKS_TO_MAIL =
  /^(?:please )?(?:(?:e-?)?mail|write(?: to)?|tell) (\p{Lu}\p{L}*|\S+@\S+) (?:that|saying) (.+?)[.!]?$|^给\s*(\S+?)\s*(?:发|写)[封个]?邮件[，,：:说\s]+(.+?)。?$/iu

/**
 * Reading, sending and replying all go through the same skill tool and differ only in the helper.
 */
const gmail = (helper: string, flags: Record<string, unknown> = {}) =>
  call('call_skill', { skill_id: 'gws', tool_name: 'run', arguments: { service: 'gmail', helper, flags } })

/**
 * Looks for the helper, as the tool's name is the same for all of these calls. It returns the
 * whole call, not just its result, because tell needs the name as well.
 */
const resultOf = ({ calls }: Talk, helper: string) =>
  calls.find(({ args }) => record(args.arguments).helper === helper)

/** Calls `next` with the unread mails, once they are known. */
function withUnread(talk: Talk, next: (mails: Record<string, unknown>[]) => Move): Move {
  // The first pass asks for the mails; later passes find that call again and don't repeat it.
  const read = resultOf(talk, '+triage')
  if (!read) return gmail('+triage')
  // The JSON may be surrounded by other text, so it is cut out from its first key to the last
  // closing brace, across lines.
  const [json = ''] = /\{"messages":.*\}/s.exec(read.result) ?? []
  const { messages } = record(parsedJson(json))
  // An empty list is truthy and still reaches next, which can then say that there is no mail. Only
  // a missing list counts as a failure.
  if (messages) return next(list(messages).map(record))
  return whyNoMail(talk, read.result)
}

/**
 * Picks the remedy from the wording of the error. Any failure that matches neither pattern is told
 * as Gmail not being connected.
 */
function whyNoMail({ language }: Talk, result: string): string {
  if (/expired/i.test(result)) {
    return textIn(language, {
      en: 'Google no longer accepts your sign-in.\n\n>>> [reconnect] Reconnect Google',
      zh: 'Google 的登录已经过期。\n\n>>> [reconnect] 重新连接 Google',
    })
  }
  if (/insufficient authentication scopes/i.test(result)) {
    return textIn(language, {
      en: 'Gmail needs a Google project of your own.\n\n>>> [connect:gmail] Set up Gmail',
      zh: 'Gmail 需要你自己的 Google 项目。\n\n>>> [connect:gmail] 设置 Gmail',
    })
  }
  return textIn(language, {
    en: "I can't get at your mail, because Gmail isn't connected.\n\n>>> [connect:gmail] Set up Gmail",
    zh: 'Gmail 还没有连接，我用不了你的邮箱。\n\n>>> [connect:gmail] 设置 Gmail',
  })
}

/**
 * Cuts a sender at " <", which leaves the display name; a sender without that part stays whole.
 */
const nameOf = (from: unknown) => text(from).replace(/ <.*/, '')

export function unreadMails(talk: Talk): Move {
  return withUnread(talk, (mails) => {
    if (mails.length === 0)
      return textIn(talk.language, { en: 'You have no unread mail.', zh: '没有未读邮件。' })
    return mails
      .map(({ from, subject, snippet }) => `- **${subject}** (${nameOf(from)}): ${inOneLine(text(snippet))}`)
      .join('\n')
  })
}

const letter = ({ language }: Talk, what: string) =>
  textIn(language, { en: `Hello,\n\n${what}.\n\nBest regards`, zh: `您好，\n\n${what}。` })

const ADDRESS = /[\w.+-]+@[\w-]+(?:\.[\w-]+)+/

/** Writes to somebody, as in "Mail Ben that I am late". The address of a person is looked up in the memories. */
export function sendMail(talk: Talk): Move {
  // Takes up to three passes: look up the address, send, report. An address in the request skips
  // the lookup.
  const { language, question } = talk
  const [who = '', what = ''] = ASKS_TO_MAIL.exec(question)?.slice(1).filter(Boolean) ?? []
  const sent = resultOf(talk, '+send')
  // This check has to come before the others. Without it, the pass after sending would find the
  // address again and send a second mail.
  if (sent) return /SENT/.test(sent.result) ? tell(sent, language) : whyNoMail(talk, sent.result)
  const known = talk.calls.find(({ name }) => name === 'search_memory')?.result
  if (!ADDRESS.test(who) && known === undefined) return call('search_memory', { query: who })
  // As in "Ben's address is ben@acme.example".
  const [to] = ADDRESS.exec(who) ?? ADDRESS.exec(known?.split(who).slice(1).at(-1) ?? '') ?? []
  // In the memories, only text after the last mention of the name is searched, so an address that
  // stands before it isn't taken. If the name doesn't occur, there is no text to search and the
  // user is asked for the address.
  if (to) {
    const subject = textIn(language, { en: 'A short message', zh: '一句话' })
    return gmail('+send', { to, subject, body: letter(talk, what) })
  }
  return textIn(language, {
    en: `I don't know the mail address of ${who}. Write it in place of the name, or tell me: “Remember that ${who}'s address is …”`,
    zh: `我不知道${who}的邮箱。请直接写邮箱，或者告诉我：「记住${who}的邮箱是……」`,
  })
}

/** Answers somebody's unread mail, as in "Answer Ines that Saturday is fine". */
export function answerMail(talk: Talk): Move {
  // Needs the unread mails first, since the reply refers to a mail by its id.
  const [name = '', what = ''] = ASKS_TO_ANSWER.exec(talk.question)?.slice(1).filter(Boolean) ?? []
  return withUnread(talk, (mails) => {
    // Part of the sender's name is enough, in upper or lower case, and the first match in the list
    // is taken.
    const mail = mails.find(({ from }) => nameOf(from).toLowerCase().includes(name.toLowerCase()))
    if (!mail)
      return textIn(talk.language, {
        en: `There is no unread mail from ${name}.`,
        zh: `没有「${name}」发来的未读邮件。`,
      })
    // The list of mails is still among the calls on the pass after the reply, so the same mail is
    // found again and the result is told instead of a second reply being sent.
    const reply = resultOf(talk, '+reply')
    return reply
      ? tell(reply, talk.language)
      : gmail('+reply', { message_id: mail.id, body: letter(talk, what) })
  })
}
