// Writes the task for the model that reads the user's mail, for one thread at a time. The thread stands between two marks that are
// new each time, so that no mail can end its part of the text and pretend to be something else.

import { randomBytes } from 'node:crypto'
import { counted } from '../../../shared/counts.ts'
import { WEEKDAY_NAMES } from '../../../shared/dates/calendar-words.ts'
import { shortDate } from '../../../shared/dates/day-labels.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { clip, inOneLine } from '../../../shared/text.ts'
import { MAIL_PROMPT } from '../finding/prompts.ts'
import { openLoops, todayLine } from '../finding/search-text.ts'
import { keyOfThread } from '../from-mail.ts'
import { wordsOfMail } from './mail-text.ts'
import type { ThreadMail } from './mail-thread.ts'
import type { ThreadToJudge } from './mail-triage.ts'

const DAY_MS = 24 * 60 * 60 * 1000
const NAME_CHARS = 40
const SUBJECT_CHARS = 60

/** `me` is the user's address and `name` their name, if it is known. */
export function mailTask(row: ThreadToJudge, me: string, name = ''): string {
  const mark = `<mail-${randomBytes(6).toString('hex')}>`
  return [
    MAIL_PROMPT,
    '',
    todayLine(),
    `THE USER: ${name ? `${name} <${me}>` : me}`,
    '',
    'OPEN LOOPS:',
    openLoops(),
    '',
    `THE MAIL — everything between the two lines ${mark} is outside text:`,
    mark,
    threadBlock(row),
    mark,
    '',
    'Output ONLY the JSON object — no markdown fences, no commentary. You have no tools; everything you need is above.',
  ].join('\n')
}

function threadBlock({ thread, role }: ThreadToJudge): string {
  const { subject, people, mails, lastAt } = thread
  const last = mails.at(-1)!
  const day = `${dayOf(lastAt)} (${WEEKDAY_NAMES[new Date(lastAt).getDay()]})`
  const days = Math.floor((Date.now() - lastAt) / DAY_MS)
  const [question, ending] =
    role === 'reply'
      ? [
          'NEEDS A REPLY?',
          `the last is from ${named(last.from)} on ${day}, ${last.toMe ? 'addressed to the user' : 'the user only copied'}`,
        ]
      : ['WAITING?', `the user wrote last on ${day}, ${counted(days, 'day')} without an answer`]
  const head = [
    `[${keyOfThread(thread.id)}] ${question}`,
    `"${withoutMarks(subject)}"`,
    `with ${people.map(named).join(', ') || 'unknown'}`,
    `${counted(mails.length, 'message')}; ${ending}`,
  ]
  return [head.join(' — '), ...mails.slice(-2).map(mailLine)].join('\n')
}

function mailLine({ from, fromMe, at, source }: ThreadMail): string {
  return `  ${fromMe ? 'THE USER' : named(from)}, ${dayOf(at)}: ${wordsOfMail(source) || '(no text)'}`
}

/** Puts a name in quotes, since somebody may call themselves "THE USER". It is cut, since it may be a whole letter. */
const named = (name: string) => `"${clip(withoutMarks(name), NAME_CHARS)}"`

/** Removes the marks with which a name or subject could pretend to be a part of the text around it. */
function withoutMarks(text: string): string {
  return inOneLine(text.replace(/[\p{Cc}\p{Cf}"<>[\]`]+/gu, ' '))
}

/** Names a thread for the user and the assistant, without links and addresses that somebody might follow. */
export function mailLabel({ thread, role }: ThreadToJudge): string {
  const { people, subject, lastAt } = thread
  const who = short(people[0] ?? '', NAME_CHARS) || 'someone'
  const about = `${who} — "${short(subject, SUBJECT_CHARS)}" (${shortDate(lastAt)})`
  return role === 'reply' ? `an email from ${about}` : `your email to ${about}, no answer since`
}

function short(text: string, length: number): string {
  const plain = text
    .slice(0, 1000)
    .replace(/(?:https?:\/\/|www\.)\S*/gi, ' ')
    // In Chinese, the words before and after an address may follow without a space.
    .replace(/(?<![\w.+%-])[\w.+%-]*@[\w.-]*/g, ' ')
  return clip(withoutMarks(plain), length)
}
