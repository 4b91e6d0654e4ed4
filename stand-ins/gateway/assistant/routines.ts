// Carries out the routines that every user has at first. If the answer is SKIP, the application posts nothing.

import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { localDateStamp } from '../../../src/shared/text.ts'
import { askCalendar, eventsIn, eventWords, whatIsOn } from './calendar.ts'
import { unreadMails } from './mails.ts'
import { withRecentMeetings } from './meetings.ts'
import { type Move, resultOf } from './move.ts'
import { askForOpen, openMatters } from './open-matters.ts'
import type { Talk } from './talk.ts'

const DAY_MS = 86_400_000

/**
 * Takes several rounds: a move that isn't a text is a list of calls, and their results are in the
 * talk the next time. The calendar and the open matters are fetched first, then the mails.
 */
export function morningBrief(talk: Talk): Move {
  const events = eventsIn(talk)
  if (!events || resultOf(talk, 'list_todos') === undefined) {
    return [...(events ? [] : askCalendar()), ...askForOpen()]
  }
  const mails = unreadMails(talk)
  if (typeof mails !== 'string') return mails
  // The limit is 48 hours from now, not the end of a calendar day.
  const soon = events.filter(({ start }) => start < Date.now() + 2 * DAY_MS)
  const [coming, mail, open] = textIn(talk.language, {
    en: ['Coming up', 'Mail', 'Still open'],
    zh: ['日程', '邮件', '还没完成'],
  })
  // Only list items are taken from the answer about mails. If it has none, match gives null and
  // the section disappears.
  return sections([
    [coming, soon.map((event) => `- ${eventWords(event, talk.language)}`)],
    [mail, mails.match(/^- .*/gm) ?? []],
    [open, openMatters(talk)],
  ])
}

export function dayAndMails(talk: Talk): Move {
  const events = whatIsOn(talk)
  if (typeof events !== 'string') return events
  const mails = unreadMails(talk)
  return typeof mails === 'string' ? `${events}\n\n${mails}` : mails
}

export function eveningPreview(talk: Talk): Move {
  const events = eventsIn(talk)
  if (!events) return askCalendar()
  // Compares local dates, not spans of time: at noon, an event at 23:00 today is left out and one
  // at 01:00 tomorrow is included.
  const tomorrow = localDateStamp(new Date(Date.now() + DAY_MS))
  const lines = events
    .filter(({ start }) => localDateStamp(new Date(start)) === tomorrow)
    .map((event) => `- ${eventWords(event, talk.language)}`)
  return sections([[textIn(talk.language, { en: 'Tomorrow', zh: '明天' }), lines]])
}

export const weeklyRecap = (talk: Talk): Move =>
  withRecentMeetings(talk, (meetings) => {
    const lines = meetings.map((meeting) => {
      const [, title, day] = /^# (.*)\nStarted: ([\d-]+)/.exec(meeting) ?? []
      // The dot stops at the line break, so only the first line of the summary is used, or nothing
      // if there is no such heading.
      const [, summary = ''] = /^## Summary\n+(.*)/m.exec(meeting) ?? []
      const held = shortDateIn(talk.language, `${day}T00:00`)
      return textIn(talk.language, {
        en: `- **${title}** (${held}): ${summary}`,
        zh: `- **${title}**（${held}）：${summary}`,
      })
    })
    return sections([
      [textIn(talk.language, { en: 'Meetings of the last seven days', zh: '最近 7 天的会议' }), lines],
    ])
  })

/**
 * Drops each heading without lines. If nothing remains, the joined text is empty and SKIP takes
 * its place.
 */
function sections(parts: [heading: string, lines: string[]][]): string {
  const filled = parts.filter(([, lines]) => lines.length > 0)
  return filled.map(([heading, lines]) => `**${heading}**\n\n${lines.join('\n')}`).join('\n\n') || 'SKIP'
}
