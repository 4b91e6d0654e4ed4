// The text of the page with a meeting's notes, which people open from the links in their email.

import type { MeetingRecord } from '../../../shared/contract/meetings.ts'
import type { NotesSections } from '../../../shared/contract/share.ts'
import { BETWEEN_NAMES, type InterfaceLanguage } from '../../../shared/interface-language.ts'
import { stripAnchors } from '../../../shared/meetings/summary-anchors.ts'
import type { NotesParts } from './notes-parts.ts'
import type { SummarySection } from './summary-parts.ts'

const HEADINGS = {
  en: { actions: 'Action items', followUps: 'Follow-ups', notes: 'Notes', transcript: 'Transcript' },
  zh: { actions: '待办', followUps: '后续跟进', notes: '笔记', transcript: '转写' },
}

/** Returns the text of the page. The user's own `notes` and the `transcript` are empty if they are not to be shared. */
export function notesMarkdown(
  meeting: Pick<MeetingRecord, 'title' | 'followUps'>,
  parts: NotesParts,
  sections: NotesSections,
  { notes, transcript }: { notes: string; transcript: string },
  { language, when, attendees }: { language: InterfaceLanguage; when: string; attendees: string[] },
): string {
  const headings = HEADINGS[language]
  const about = [when, attendees.join(BETWEEN_NAMES[language])].filter((text) => text).join(' · ')
  const actions = parts.actions.map(({ owner, task }) => (owner ? `**${owner}** — ${task}` : task))
  return [
    `# ${meeting.title}\n\n`,
    about && `_${about}_\n\n`,
    ...(sections.summary ? parts.summarySections.map(sectionMarkdown) : []),
    ...(sections.decisions ? parts.decisionSections.map(sectionMarkdown) : []),
    sections.actions && listMarkdown(headings.actions, actions),
    sections.followUps && listMarkdown(headings.followUps, meeting.followUps),
    notes && `## ${headings.notes}\n\n${notes}\n\n`,
    transcript && `## ${headings.transcript}\n\n${transcript}\n`,
  ]
    .filter((part) => part)
    .join('')
}

function sectionMarkdown({ head, lines }: SummarySection): string {
  const body = stripAnchors(lines.join('\n')).trim()
  if (!body || body === '—') return ''
  return `${head && `${head}\n\n`}${body}\n\n`
}

function listMarkdown(head: string, items: string[]): string {
  const texts = items.map((item) => stripAnchors(item).trim()).filter((text) => text)
  if (texts.length === 0) return ''
  return `## ${head}\n\n${texts.map((text) => `- ${text}\n`).join('')}\n`
}
