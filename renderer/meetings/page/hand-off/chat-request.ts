// What the user asks of the assistant in Chat when they hand it a meeting: a sentence that they might have written. The
// assistant knows how to find the meeting, and what to ask before.

import type { MeetingRecord } from '../../../../src/shared/contract/meetings.ts'
import { shortDate, timeOfDay } from '../../../../src/shared/dates/day-labels.ts'
import { cleanSlot, sanitizeHandoff } from '../../../../src/shared/meetings/handoff.ts'

export type ChatTask = 'meeting' | 'minutes' | 'email' | 'research'

export function chatRequest(meeting: MeetingRecord, task: ChatTask): string {
  return REQUESTS[task](nameOf(meeting), meeting)
}

const REQUESTS: Record<ChatTask, (name: string, meeting: MeetingRecord) => string> = {
  meeting: (name) =>
    `Help me follow up on the meeting ${name}: figure out what needs to happen next, and start working the open items.`,
  minutes: (name) =>
    `Write shareable minutes of the meeting ${name}: a short overview, the key decisions, and an action table with owner, item and due date. Reflect what was said and agreed.`,
  email: (name, { handoff }) => {
    const [first] = sanitizeHandoff(handoff).emails
    // In quotation marks, by which the assistant tells it from the user's own words: it was heard in the meeting.
    const recipient = first?.contact && ` to “${first.contact}”`
    return `Draft a follow-up email${recipient ?? ''} after the meeting ${name}: recap what we agreed and confirm the next steps, warm and concise. Show it to me, and don't send it.`
  },
  research: (name) =>
    `Look through my other meetings and my pages for what bears on the meeting ${name}, and sum it up in a short brief that I can act on.`,
}

/** By its title, unless that reads like an order: anybody can choose it who sends an invitation. */
function nameOf({ title, startedAt }: MeetingRecord): string {
  const quoted = cleanSlot(title, 80) && `“${cleanSlot(title, 80)}”`
  const start = new Date(startedAt)
  const when = Number.isNaN(start.getTime()) ? '' : `of ${shortDate(startedAt)}, ${timeOfDay(start)}`
  return [quoted, when].filter(Boolean).join(' ')
}
