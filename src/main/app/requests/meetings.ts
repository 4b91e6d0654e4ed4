/*
 * Serves the pages that show and edit meetings: the list, single meetings, summaries, speakers,
 * action items and the export of minutes. Most handlers only read the input and pass it on. The
 * list, the deletion and the export do more: they combine meetings with sharing records, ask the
 * service whether the meeting is still being recorded, and write a file that the user chooses.
 */
import { writeFile } from 'node:fs/promises'
import { desktop } from '../../../platform/desktop.ts'
import type { MeetingRequests } from '../../../shared/contract/meetings.ts'
import { sourceKeyOf } from '../../../shared/knowledge/share-target.ts'
import { excerpt } from '../../../shared/text.ts'
import { flag, record, text } from '../../../shared/untrusted.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { fittingStem } from '../../foundation/file-name.ts'
import { readSetting } from '../../foundation/settings.ts'
import { getKnowledgeScope, setKnowledgeScope } from '../../meetings/knowledge-scope.ts'
import { searchMeetings } from '../../meetings/meeting-search.ts'
import {
  deleteMeeting,
  getMeeting,
  listMeetings,
  STILL_RECORDING,
  setMeetingTitle,
} from '../../meetings/meeting-store.ts'
import { renameSpeaker } from '../../meetings/rename-speaker.ts'
import { getActiveSession } from '../../service/active-session.ts'
import { senderNameFor } from '../../sharing/sender-name.ts'
import { listShares } from '../../sharing/share-records.ts'
import { ensureSummary } from '../../summaries/ensure-summary.ts'
import { setMeetingSummary } from '../../summaries/summary-edit.ts'
import {
  addActionTodo,
  getActionPicks,
  listOpenActions,
  removeActionTodo,
  tickActionItem,
} from '../../tasks/action-items.ts'
import { getActionState } from '../../tasks/action-ticks.ts'
import type { HandlersOf } from './handlers.ts'

/**
 * Upper limit for the suggested file name, applied before `fittingStem` fits it to the extension.
 */
const NAME_CHARS = 120

export const meetingHandlers: HandlersOf<MeetingRequests> = {
  'meetings:list': async (limit) => {
    // Anything but a number counts as no limit.
    const meetings = await listMeetings(typeof limit === 'number' ? limit : undefined)
    const isOffered = readSetting('notesOffer')
    // A set built once keeps the check for each meeting below to a single lookup.
    const shared = new Set(listShares().map(({ sourceKey }) => sourceKey))
    // Spreading `false` adds nothing, so `notesShared` is present only on shared meetings.
    // `invited` is overwritten with undefined when the offer is off, so it has to come after
    // `...meeting`.
    return meetings.map((meeting) => ({
      ...meeting,
      ...(!isOffered && { invited: undefined }),
      ...(shared.has(sourceKeyOf({ kind: 'meeting', id: meeting.id })) && { notesShared: true }),
    }))
  },
  'meetings:get': (id) => getMeeting(text(id)),
  'meetings:head': async (id) => {
    const meeting = await getMeeting(text(id))
    // Gives the meeting without its transcript, for pages that need just the details. A meeting
    // that wasn't found is passed on as it is.
    return meeting && { ...meeting, segments: undefined, transcriptRaw: undefined }
  },
  'meetings:setTitle': (id, title) => setMeetingTitle(text(id), text(title)),
  'meetings:setSummary': (id, summary) => setMeetingSummary(text(id), text(summary)),
  'meetings:ensureFinalize': (id, options) => ensureSummary(text(id), { force: flag(record(options).force) }),
  'meetings:search': (input) => searchMeetings(text(record(input).query)),
  'meetings:delete': async (id) => {
    // The service is asked before anything is deleted. Only the meeting being recorded is held
    // back; others can be deleted meanwhile.
    const running = await getActiveSession()
    if (running?.id === id) throw new ErrorForUser(STILL_RECORDING)
    await deleteMeeting(text(id))
  },
  'meetings:renameSpeaker': (id, from, to) => renameSpeaker(text(id), text(from), text(to)),
  'meetings:knowledgeScope': (input) => getKnowledgeScope(text(record(input).id)),
  'meetings:setKnowledgeScope': (input) => setKnowledgeScope(text(record(input).id), record(input).scope),
  'meetings:openActions': () => listOpenActions(12, 10, { picked: false }),
  'meetings:actionState': (id) => getActionState(text(id)),
  'meetings:actionPicks': (id) => getActionPicks(text(id)),
  'meetings:userName': (id) => senderNameFor(text(id)),
  'meetings:addActionTodo': (input) => addActionTodo(text(record(input).id), text(record(input).key)),
  'meetings:removeActionTodo': (input) => removeActionTodo(text(record(input).id), text(record(input).key)),
  'meetings:setActionChecked': (input) => {
    const { id, key, checked } = record(input)
    tickActionItem(text(id), text(key), Boolean(checked))
  },
  'meetings:saveMinutes': async (input) => {
    const { filename, content } = record(input)
    // Each run of characters that file systems may refuse becomes one hyphen: `Q3: plan/budget`
    // turns into `Q3- plan-budget`. Slashes have to go, as they would be taken for folders.
    // Without a usable name, `meeting` is suggested.
    const name = excerpt(text(filename, 'meeting').replace(/[\\/:*?"<>|]+/g, '-'), 0, NAME_CHARS)
    const path = await desktop.dialogs.saveFile({
      name: `${fittingStem(name, '.md')}.md`,
      filters: [{ name: 'Markdown', extensions: ['md'] }],
    })
    // The user closed the dialog, so nothing is written and this is not an error.
    if (!path) return { saved: false }
    // `flush` has the data written through to the disk before the promise resolves, so `saved:
    // true` isn't reported too early. A failed write rejects the request.
    await writeFile(path, text(content), { flush: true })
    return { saved: true }
  },
}
