// Which notes are on their way, as a file: when Ombrel ends without a warning, the next start can tell the user what became
// of them. Nothing is sent from here: mail that goes out an hour later would surprise everybody.

import { errMsg, inOneLine } from '../../../shared/text.ts'
import { rowsIn } from '../../../shared/untrusted.ts'
import { postAssistantNotice } from '../../chat/notices.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { runningWork } from '../../foundation/running-work.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { notify } from '../../foundation/system/notify.ts'
import { getMeeting } from '../../meetings/meeting-store.ts'

/** "waiting" can still be called back. */
type Stage = 'waiting' | 'sending'

/** By meeting. */
const outgoing = stateFile<Record<string, { stage: Stage }>>(
  () => dataPath('data', 'outgoing-notes.json'),
  (stored) => rowsIn(stored, ({ stage }) => ({ stage: stage === 'sending' ? 'sending' : 'waiting' })),
)

/** Sent by this run of the application, which tells what becomes of them. */
const ours = new Set<string>()

export function recordOutgoing(meetingId: string, stage: Stage): void {
  ours.add(meetingId)
  changeQuietly((notes) => {
    notes[meetingId] = { stage }
  })
}

/** They have arrived, failed or been called back, and the user knows. */
export function forgetOutgoing(meetingId: string): void {
  ours.delete(meetingId)
  changeQuietly((notes) => {
    delete notes[meetingId]
  })
}

/** The mail matters more than the record of it. */
function changeQuietly(edit: (notes: Record<string, { stage: Stage }>) => void): void {
  try {
    outgoing.change(edit)
  } catch (error) {
    console.warn('[share] what is on its way was not noted:', errMsg(error))
  }
}

/** Tells the user of the notes that were on their way when Ombrel ended without a warning. */
export async function tellInterruptedNotes(): Promise<void> {
  for (const [id, { stage }] of Object.entries(outgoing.read())) {
    if (ours.has(id) || runningWork.isRelaunching) continue
    const meeting = await getMeeting(id).catch(() => null)
    forgetOutgoing(id)
    if (!meeting) continue
    const title = inOneLine(meeting.title)
    const words =
      stage === 'waiting'
        ? `Ombrel closed before the notes of “${title}” went out, so nobody got them. Open the meeting to send them.`
        : `Ombrel closed while it was sending the notes of “${title}”, so they may have arrived. Ask one of the people before you send them again.`
    notify(stage === 'waiting' ? 'The notes weren’t sent' : 'The notes may not have been sent', words)
    await postAssistantNotice(words, { quotesOthers: true })
  }
}
