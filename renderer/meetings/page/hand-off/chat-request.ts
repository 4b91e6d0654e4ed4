// Writes the message with which the user hands a meeting to the assistant in Chat. It reads as if the user had typed it, since the
// assistant knows by itself how to find the meeting and what needs the user's approval.

import type { MeetingRecord } from '../../../../src/shared/contract/meetings.ts'
import { shortDate, timeOfDay } from '../../../../src/shared/dates/day-labels.ts'
import { safeToQuote, sanitizeHandoff } from '../../../../src/shared/meetings/hand-off.ts'

/** The research on the web is done by a coding agent, to which the assistant hands it. */
export type ChatTask = 'meeting' | 'minutes' | 'email' | 'research' | 'web research'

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
    // The name was heard in the meeting. The quotation marks tell the assistant that it isn't the user's own words.
    const recipient = first?.contact && ` to “${first.contact}”`
    return `Draft a follow-up email${recipient ?? ''} after the meeting ${name}: recap what we agreed and confirm the next steps, warm and concise. Show it to me, and don't send it.`
  },
  research: (name) =>
    `Look through my other meetings and my pages for what bears on the meeting ${name}, and sum it up in a short brief that I can act on.`,
  'web research': (name) =>
    `Look through my other meetings, my pages and the web for what bears on the meeting ${name}, and sum it up in a short brief that I can act on.`,
}

/**
 * Names a meeting by its title and time. A title that reads like an instruction is left out, since it can come from anybody who
 * sends an invitation.
 */
function nameOf({ title, startedAt }: MeetingRecord): string {
  const quoted = safeToQuote(title, 80) && `“${safeToQuote(title, 80)}”`
  const start = new Date(startedAt)
  const when = Number.isNaN(start.getTime()) ? '' : `of ${shortDate(startedAt)}, ${timeOfDay(start)}`
  return [quoted, when].filter(Boolean).join(' ')
}
