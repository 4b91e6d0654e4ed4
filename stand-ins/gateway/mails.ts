// Writes the emails for people with whom something is shared. They are only shown on the page /mail.

import { randomUUID } from 'node:crypto'
import { isInterfaceLanguage } from '../../src/shared/interface-language.ts'
import { say } from '../machine-language.ts'
import type { HostedMemory, Mail, Share } from './state.ts'

/**
 * The limit counts the mails to all recipients together, not those to each one.
 */
const KEPT = 100

/**
 * New mails go to the front, so the list runs from newest to oldest and the cut drops the oldest.
 * The state isn't saved here: the sharing routes do that after their last mail.
 */
export function leaveMail({ state }: HostedMemory, to: string, subject: string, markdown: string): void {
  const mail: Mail = { id: randomUUID(), at: new Date().toISOString(), to, subject, markdown }
  state.mails = [mail, ...state.mails].slice(0, KEPT)
}

/**
 * Returns subject and Markdown in the order in which leaveMail takes them, so that callers can
 * spread the pair. Without a message, only blank lines stand between title and link.
 */
export function invitation({ title, kind, message }: Share, sender: string, link: string): [string, string] {
  const isMeeting = kind === 'meeting'
  const text = say({
    en: `${sender} shares ${isMeeting ? 'a meeting' : 'a page'} with you: **${title}**\n\n${quoted(message)}\n\n[Open it](${link})\n\nThe link was made for you: please don’t pass it on.`,
    zh: `${sender} 分享给你${isMeeting ? '一场会议' : '一个页面'}：**${title}**\n\n${quoted(message)}\n\n[打开](${link})\n\n这个链接是专门给你的，请不要转发。`,
  })
  return [say({ en: `${sender} shared “${title}” with you`, zh: `${sender} 把「${title}」分享给你` }), text]
}

export function teamInvitation(team: string, sender: string, link: string): [string, string] {
  return [
    say({ en: `${sender} invites you to ${team}`, zh: `${sender} 邀请你加入 ${team}` }),
    say({
      en: `[Join ${team}](${link})\n\nThe link works for a week.`,
      zh: `[加入 ${team}](${link})\n\n链接一周内有效。`,
    }),
  ]
}

/**
 * The keys are also the names of fields in the notes: notesMail uses the same key to find a
 * heading and its lines.
 */
const WORDS = {
  en: {
    notes: 'Notes',
    decisions: 'Decisions',
    open_questions: 'Open questions',
    actions: 'Action items',
    follow_ups: 'Follow-ups',
    my_notes: 'Notes of the sender',
  },
  zh: {
    notes: '会议纪要',
    decisions: '决定',
    open_questions: '待定问题',
    actions: '行动项',
    follow_ups: '后续跟进',
    my_notes: '发件人的笔记',
  },
}

type Fields = Record<string, unknown>

/** The email with a meeting's notes. It contains everything, so it has no link. */
export function notesMail({ title, message }: Share, sender: string, notes: Fields): [string, string] {
  // The headings follow the language of the notes, not that of this machine. English is used if it
  // is missing or unknown.
  const words = WORDS[isInterfaceLanguage(notes.lang) ? notes.lang : 'en']
  const name = String(notes.title ?? title)
  // A list that is missing or empty becomes an empty text here and is dropped when the parts are
  // joined.
  const lists = (['decisions', 'open_questions', 'actions', 'follow_ups'] as const).map((key) =>
    section(words[key], items(notes[key]).map(lineOf)),
  )
  const people = items(notes.by_person).map(({ name, items: lines }) =>
    section(String(name), items(lines).map(lineOf)),
  )
  // This is the order in the email. Empty parts are filtered out before joining, so a missing
  // recap leaves no gap.
  const parts = [
    `# ${name}`,
    [notes.when, items(notes.attendees).map(lineOf).join(', ')].filter(Boolean).join(' · '),
    quoted(message),
    String(notes.recap ?? ''),
    items(notes.summary).map(pointOf).join('\n'),
    ...people,
    ...lists,
    notes.my_notes ? `## ${words.my_notes}\n\n${notes.my_notes}` : '',
    `— ${sender}`,
  ]
  return [`${words.notes}: ${name}`, withoutAnchors(parts.filter(Boolean).join('\n\n'))]
}

const items = (value: unknown) => (Array.isArray(value) ? value : []) as Fields[]

/**
 * Without lines there is no heading either.
 */
const section = (heading: string, lines: string[]) =>
  lines.length > 0 ? `## ${heading}\n\n${lines.map((line) => `- ${line}`).join('\n')}` : ''

/**
 * The two spaces before a sub-item make Markdown nest it under its point.
 */
const pointOf = ({ head, text, sub }: Fields) => {
  const line = `- ${head ? `**${head}** ` : ''}${lineOf(text)}`
  return [line, ...items(sub).map((item) => `  - ${lineOf(item)}`)].join('\n')
}

/**
 * Takes a plain text or an object with a task. In a text, a backslash goes after the leading
 * digits, if there are any: "1. Go" becomes "1\. Go" and "- Go" becomes "\- Go", while "20 trucks"
 * stays as it is.
 */
function lineOf(item: unknown): string {
  // A text such as "1. Go" would begin a list of its own.
  if (typeof item !== 'object' || item === null) return String(item).replace(/^\d*(?=[.)#>+-])/, '$&\\')
  const { owner, task } = item as Fields
  return owner ? `**${owner}** ${task}` : String(task)
}

/**
 * Each line gets its own mark, so "a\nb" becomes "> a\n> b". An empty text would become a lone ">
 * ", which the second step turns back into an empty text, so that notesMail can drop it.
 */
const quoted = (text: string) => text.replace(/^/gm, '> ').replace(/^> $/, '')

/** Removes the times of the transcript, which the recipients don't have. */
const withoutAnchors = (text: string) => text.replace(/\s*\[@[\d:]+\]/g, '')
