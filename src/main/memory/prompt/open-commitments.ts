import type { OpenAction } from '../../../shared/contract/meetings.ts'
import { eventLocalDate } from '../../../shared/dates/event-times.ts'
import { excerpt, localDateStamp } from '../../../shared/text.ts'
import { listOpenActions } from '../../tasks/action-items.ts'

const MEETINGS = 8
const LINES = 6
const TEXT_CHARS = 120
const TITLE_CHARS = 40

/** Lists for a prompt what the user still has to do from their latest meetings. Empty when there is nothing. */
export async function openCommitmentsDigest(): Promise<string> {
  const actions = await listOpenActions(MEETINGS, LINES)
  if (actions.length === 0) return ''
  const heading =
    "Open commitments from the user's meetings (unticked action items; read_meeting has the context):"
  return [heading, ...actions.map(lineOf)].join('\n')
}

function lineOf({ text, meetingTitle, startedAt }: OpenAction): string {
  const start = eventLocalDate(startedAt ?? '')
  const origin = [excerpt(meetingTitle, 0, TITLE_CHARS), start && localDateStamp(start)]
  return `- ${excerpt(text, 0, TEXT_CHARS)} (${origin.filter(Boolean).join(', ')})`
}
