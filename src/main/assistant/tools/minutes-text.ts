// The minutes of a meeting as one text, which the model reads, and sends back to correct them. The summary and the lists stay apart in
// it: models send back all that they have read.

import type { MeetingRecord } from '../../../shared/contract/meetings.ts'
import { inOneLine } from '../../../shared/text.ts'
import { withHeadingsFrom } from '../../meetings/note-sections.ts'

export type Minutes = Partial<Pick<MeetingRecord, 'summary' | 'actionItems' | 'waitingOn' | 'followUps'>>

/** The headings of the lists, and how they begin when a model has translated them together with the rest. */
const LISTS = [
  ['actionItems', 'Action items', /^(?:action items?|行动|待办)/i],
  ['waitingOn', 'Waiting on others', /^(?:waiting on|等待|等他人)/i],
  ['followUps', 'Follow-ups', /^(?:follow-?ups?|后续|跟进)/i],
] as const

export function minutesText({ summary = '', ...lists }: Minutes, isDone = (_item: string) => false): string {
  const sections = LISTS.map(([list, heading]) => {
    const lines = (lists[list] ?? []).map((item) => `- ${isDone(item) ? '✓ ' : ''}${item}`)
    return lines.length > 0 ? `## ${heading}\n${lines.join('\n')}` : ''
  })
  return [withHeadingsFrom(3, summary.trim()), ...sections].filter(Boolean).join('\n\n')
}

/** Reads what the model has sent back. The title and the notes, which it has read too, are left out. */
export function minutesIn(text: string, title = ''): Minutes {
  const parts: Record<string, string[]> = { summary: [] }
  let part = 'summary'
  for (const line of text.split('\n')) {
    const [, marks = '', heading = ''] = /^(#{1,6}) +(\S.*)$/.exec(line) ?? []
    const next = partBelow(heading, marks.length)
    if (next) {
      part = next
      parts[part] ??= []
    } else if (!(heading && heading === inOneLine(title)) && !/^Started: \d{4}-/.test(line)) {
      if (heading && part !== 'notes') part = 'summary'
      parts[part]!.push(line)
    }
  }
  const summary = withHeadingsFrom(2, parts.summary!.join('\n').trim())
  const lists = LISTS.flatMap(([list]) => {
    const items = parts[list] && itemsIn(parts[list])
    return items ? [[list, items]] : []
  })
  return { ...(summary && { summary }), ...Object.fromEntries(lists) }
}

/** The headings inside of the summary and the notes stand lower than those of the parts. */
function partBelow(heading: string, level: number): string | undefined {
  if (level > 2) return undefined
  const list = LISTS.find(([, , begins]) => begins.test(heading))?.[0]
  return list ?? /^(?:summary|notes)(?=\W*$)/i.exec(heading)?.[0].toLowerCase()
}

/** Returns null if the model has only written something like "(unchanged)". */
function itemsIn(lines: string[]): string[] | null {
  const written = lines.filter((line) => line.trim())
  const items = written.flatMap(
    (line) => /^\s*(?:[-*+]|\d+[.)])\s+(?:✓ *|\[[ x]\] +)?(\S.*)$/i.exec(line)?.[1] ?? [],
  )
  return items.length > 0 || written.length === 0 ? items : null
}
