// Answers the questions that the application asks by itself, while the user has said nothing.

import { textIn } from '../../../src/shared/interface-language.ts'
import { localDateStamp } from '../../../src/shared/text.ts'
import { call, type Move, resultOf } from './move.ts'
import type { Talk } from './talk.ts'

const NOTHING = 'HEARTBEAT_OK'

/** Null for a question of the user. */
export function answerUnasked(talk: Talk): Move | null {
  const [, kind] = /^\[(Heartbeat|Follow-ups|Evening review|Morning refresh) — /.exec(talk.question) ?? []
  if (kind === 'Heartbeat') return checkIn(talk)
  if (kind === 'Follow-ups') return followUps(talk)
  if (kind === 'Evening review') return dayQuestions(talk)
  return kind === 'Morning refresh' ? earlierAnswers(talk) : null
}

/** Answers each question about the user's day with the reason for which it is asked. */
function dayQuestions({ question }: Talk): string {
  const answers = [...question.matchAll(/^(\d+)\. \([\w-]+\) (.*) — why: (.*); check: /gm)]
  return answers.map(([, number, q, why]) => `**${number}. ${q}**\n${why}`).join('\n\n') || 'SKIP'
}

/** Finds that nothing has changed. */
function earlierAnswers({ question }: Talk): string {
  const [, earlier = 'SKIP'] =
    /^This reply was prepared earlier.*\n([\s\S]*)\n\nCheck again only/m.exec(question) ?? []
  return earlier
}

/** Tells of the to-dos that are due, each only once. */
function checkIn(talk: Talk): Move {
  const listed = resultOf(talk, 'list_todos')
  if (listed === undefined) return call('list_todos')
  const due = [...listed.matchAll(/^- (?!✓)(.*?) \(for ([\d-]+)(?: [\d:]+)?\) \(id: .*\)$/gm)]
    .filter(([, text, day]) => day! <= localDateStamp() && !talk.question.includes(text!))
    .map(([, text]) => `“${text}”`)
  if (due.length === 0) return NOTHING
  return textIn(talk.language, {
    en: `Due by today: ${due.join(', ')}.`,
    zh: `今天该办的：${due.join('、')}。`,
  })
}

/** How the reasons that the application gives begin, or what they contain, and how they are said in Chinese. */
const CHINESE_REASONS: [RegExp, string][] = [
  [/asked to be reminded/, '你让我现在再提醒你'],
  [/^due today/, '今天到期'],
  [/^due /, '快到期了'],
  [/^was due/, '已经过期，还没标为完成'],
  [/ said by /, '说好的日子过了，还没有消息'],
  [/ meets /, '你们今天会见面'],
]

const inChinese = (why: string) => CHINESE_REASONS.find(([said]) => said.test(why))?.[1] ?? '好几天没有动静了'

/** Brings up all matters that it is asked about, with the reason that the application gives. */
function followUps({ question, language }: Talk): string {
  const matters = [
    ...question.matchAll(/^\d+\. \[(\w+)\] \([^)]*\) (.*)(?:\n {3}with: (.*))?\n {3}why now: (.*)$/gm),
  ]
  // Without the name, what somebody else has promised would seem to be the user's own promise.
  const lines = matters.map(([, , what, who, why]) =>
    textIn(language, {
      en: `- **${what}**${who ? ` (${who})` : ''}: ${why!.replace(/^the user\b/, 'you').replace(/^due today \(.*/, 'due today')}`,
      zh: `- **${what}**${who ? `（${who}）` : ''}：${inChinese(why!)}`,
    }),
  )
  const items = matters.map(([, id]) => ({ id, state: 'open' }))
  return `${lines.join('\n') || 'NONE'}\n\n\`\`\`followups\n${JSON.stringify({ items })}\n\`\`\``
}
