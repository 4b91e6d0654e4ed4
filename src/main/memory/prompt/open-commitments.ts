import type { OpenAction } from '../../../shared/contract/meetings.ts'
import { eventLocalDate } from '../../../shared/dates/event-times.ts'
import { excerpt, localDateStamp } from '../../../shared/text.ts'
import { listUnansweredActions } from '../../followups/closed-lines.ts'
import { lineNow } from '../../tasks/action-items.ts'
import { fittingFirst, partOf } from './fitting-first.ts'

const MEETINGS = 40
const LINES = 6
const TEXT_CHARS = 120
const TITLE_CHARS = 40

/**
 * Lists for a prompt what is still to be done from the latest meetings. Empty when there is nothing. Who asks also gets what the
 * assistant no longer mentions by itself (`background`).
 */
export async function openCommitmentsDigest(question: string, { background = false } = {}): Promise<string> {
  const open = await listUnansweredActions(MEETINGS, Number.POSITIVE_INFINITY, { withMuted: !background })
  if (open.length === 0) return ''
  const fitting = await fittingFirst(question, open, ({ text, meetingTitle }) => `${text} ${meetingTitle}`)
  const shown = fitting.slice(0, LINES)
  const part = partOf(open.length, shown.length)
  const heading = `Open commitments from the user's meetings (${part}unticked action items; read_meeting has the context):`
  return [heading, ...shown.map(lineOf)].join('\n')
}

function lineOf({ text, meetingTitle, startedAt }: OpenAction): string {
  const start = eventLocalDate(startedAt ?? '')
  const origin = [excerpt(meetingTitle, 0, TITLE_CHARS), start && localDateStamp(start)]
  return `- ${excerpt(lineNow(text, startedAt), 0, TEXT_CHARS)} (${origin.filter(Boolean).join(', ')})`
}
