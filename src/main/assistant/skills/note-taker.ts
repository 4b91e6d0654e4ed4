// What Ombrel knows about the skill that records meetings. Ombrel starts recordings itself, since the skill would not ask
// the user first.

import { UNTITLED_MEETING } from '../../../shared/meetings/meeting-titles.ts'
import { isStartCancelled } from '../../../shared/meetings/start-cancelled.ts'
import { errMsg } from '../../../shared/text.ts'
import { trimmed } from '../../../shared/untrusted.ts'
import { startRecording } from '../../recording/start-stop.ts'
import { markAppAssistantEnd } from '../../recording/unexpected-end.ts'
import { did, didNot, type ToolResult } from '../tool.ts'
import type { KnownSkill, SkillCall } from './known-skill.ts'

const starts = ({ tool }: SkillCall) => tool.toLowerCase() === 'start_session'
const ends = ({ tool }: SkillCall) => tool.toLowerCase() === 'end_session'

export const noteTaker: KnownSkill = {
  name: { en: 'meeting notes', zh: '会议记录' },
  titles: {
    start_session: { en: 'Start a recording', zh: '开始录音' },
    end_session: { en: 'Stop the recording', zh: '结束录音' },
  },
  staysHere: (call) => starts(call) || ends(call),
  refuses: (call) =>
    starts(call) && Object.entries(call.inner).some(([name, value]) => value && !FIELDS.has(name))
      ? ONLY_NOW
      : null,
  async before(call) {
    if (starts(call)) return startMeeting(call.inner)
    // Otherwise the user would be told that another assistant has ended the recording.
    if (ends(call)) await markAppAssistantEnd(trimmed(call.inner.session_id))
    return null
  },
}

/** What the skill itself knows. A model that adds something else, such as a time, would be wrong about what happens. */
const FIELDS = new Set([
  'title',
  'language',
  'wiki',
  'silence_timeout_secs',
  'hotwords',
  'also_spoken',
  'summary_language',
])
const ONLY_NOW =
  'NOT started. A recording always begins right now, and takes only a title, a language and a wiki. If the user wants it now, call the tool again with these alone. If they want it at another time, tell them that you can only start one now, and offer a reminder for then.'

const CONFIRMED =
  'The user confirmed the recording consent notice. Ombrel does not announce itself to the other participants — if they have not said so, remind them once to tell everyone on the call.'
const DISMISSED =
  'The user dismissed the recording consent notice, so the recording was NOT started. Do not retry unless they ask again.'

async function startMeeting(wanted: SkillCall['inner']): Promise<ToolResult> {
  const title = trimmed(wanted.title) || UNTITLED_MEETING
  const [language, wiki] = [wanted.language, wanted.wiki].map((value) => trimmed(value) || undefined)
  try {
    const { sessionId } = await startRecording({ title, language, wiki, source: 'assistant' })
    return did(
      JSON.stringify({ status: 'recording', session_id: sessionId, title, consent_notice: CONFIRMED }),
    )
  } catch (error) {
    return didNot(isStartCancelled(error) ? DISMISSED : `Skill error: ${errMsg(error)}`)
  }
}
