// Carries out the routines that every user has at first. If the answer is SKIP, the application posts nothing.

import { dueLabel } from '../../../src/shared/dates/due-dates.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { localDateStamp } from '../../../src/shared/text.ts'
import { askCalendar, eventsIn, eventWords } from './calendar.ts'
import { call, type Move, resultOf } from './move.ts'
import { askForOpen, openMatters } from './open-matters.ts'
import type { Talk } from './talk.ts'

const DAY_MS = 86_400_000

export function morningBrief(talk: Talk): Move {
  const events = eventsIn(talk)
  if (!events || resultOf(talk, 'list_todos') === undefined) {
    return [...(events ? [] : askCalendar()), ...askForOpen()]
  }
  const soon = events.filter(({ start }) => start < Date.now() + 2 * DAY_MS)
  const [coming, open] = textIn(talk.language, { en: ['Coming up', 'Still open'], zh: ['日程', '还没完成'] })
  return sections([
    [coming, soon.map((event) => `- ${eventWords(event, talk.language)}`)],
    [open, openMatters(talk)],
  ])
}

export function eveningPreview(talk: Talk): Move {
  const events = eventsIn(talk)
  if (!events) return askCalendar()
  const tomorrow = localDateStamp(new Date(Date.now() + DAY_MS))
  const lines = events
    .filter(({ start }) => localDateStamp(new Date(start)) === tomorrow)
    .map((event) => `- ${eventWords(event, talk.language)}`)
  return sections([[textIn(talk.language, { en: 'Tomorrow', zh: '明天' }), lines]])
}

const MEETINGS_READ = 5

export function weeklyRecap(talk: Talk): Move {
  const list = resultOf(talk, 'list_recent_meetings')
  if (list === undefined) return call('list_recent_meetings', { limit: 15 })
  const ids = [...list.matchAll(/ — ([\d-]+) [\d:]+ \(id: (.*)\)$/gm)]
    .filter(([, day]) => Date.parse(day!) > Date.now() - 8 * DAY_MS)
    .map(([, , id]) => id!)
  const read = talk.calls.filter(({ name }) => name === 'read_meeting')
  if (read.length === 0 && ids.length > 0) {
    return ids.slice(0, MEETINGS_READ).flatMap((id) => call('read_meeting', { id }))
  }
  const lines = read.map(({ result }) => {
    const [, title, day] = /^# (.*)\nStarted: ([\d-]+)/.exec(result) ?? []
    const [, summary = ''] = /^## Summary\n+(.*)/m.exec(result) ?? []
    return `- **${title}** (${dueLabel(day!, undefined, talk.language).text}): ${summary}`
  })
  return sections([[textIn(talk.language, { en: "This week's meetings", zh: '这周的会议' }), lines]])
}

function sections(parts: [heading: string, lines: string[]][]): string {
  const filled = parts.filter(([, lines]) => lines.length > 0)
  return filled.map(([heading, lines]) => `**${heading}**\n\n${lines.join('\n')}`).join('\n\n') || 'SKIP'
}
