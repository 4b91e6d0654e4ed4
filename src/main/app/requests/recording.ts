/*
 * Serves the pages that start, steer and stop a recording, and that work with its notes, images
 * and documents. Start options are checked by `readOptions` before the recorder sees them. Saving
 * notes is the one request here that has to know its page, because the other windows are told
 * about the change and the writing one is not.
 */
import type {
  RecordingRequests,
  RecordingSource,
  RecordingStartOptions,
} from '../../../shared/contract/recording.ts'
import { MEETING_TYPES } from '../../../shared/meetings/meeting-type-labels.ts'
import { flag, onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import { readNoteImage, readNotes, saveNoteImage, saveNotes } from '../../meetings/notes.ts'
import { searchSessionDocs } from '../../recording/document-search.ts'
import { attachDocs } from '../../recording/documents.ts'
import { pendingStart } from '../../recording/pending-start.ts'
import { recorder } from '../../recording/recorder.ts'
import { snoozeSilenceWrapUp } from '../../recording/silence-watch.ts'
import { setLanguage, startRecording, stopRecording } from '../../recording/start-stop.ts'
import { postMeetingWrapUp } from '../../summaries/wrap-up-card.ts'
import { hidePopover } from '../../windows/popover.ts'
import type { HandlersOf } from './handlers.ts'

/**
 * The sources a page may name; any other value is dropped by `readOptions`.
 */
const SOURCES: RecordingSource[] = ['popover', 'setup', 'shortcut', 'banner', 'calendar', 'assistant']

/**
 * `recorder.running` is handed over without its object, so it must not depend on `this` being the
 * recorder.
 */
export const recordingHandlers: HandlersOf<RecordingRequests> = {
  'recording:start': async (sent) => {
    const started = await startRecording(readOptions(sent))
    // Hidden after the start has succeeded; if `startRecording` fails, the popover stays open.
    hidePopover()
    return started
  },
  'recording:active': recorder.running,
  'recording:starting': pendingStart,
  'recording:stop': (id) => stopRecording(text(id)),
  'recording:keepGoing': snoozeSilenceWrapUp,
  'recording:setLanguage': (id, language) => setLanguage(text(id), text(language)),
  'recording:saveNotes': {
    // The arguments after the page are those it sent. `window` tells `saveNotes` where the change
    // came from.
    forPage: ({ window }, id, notes, known) => saveNotes(text(id), text(notes), texts(known), window),
  },
  'recording:readNotes': (id) => readNotes(text(id)),
  'recording:saveNoteImage': (id, dataUrl) => saveNoteImage(text(id), text(dataUrl)),
  'recording:noteImage': (id, path) => readNoteImage(text(id), text(path)),
  'recording:attachDocs': (id, paths) => attachDocs(text(id), texts(paths)),
  'recording:searchDocs': (id, question) => searchSessionDocs(text(id), text(question)),
  'recording:wrapUpToChat': (id, options) =>
    postMeetingWrapUp(text(id), { staysHere: flag(record(options).staysHere) }),
}

function readOptions(sent: unknown): RecordingStartOptions {
  const { title, language, wiki, alsoSpoken, summaryLanguage, meetingType, source } = record(sent)
  // An empty title, language or wiki counts as not given: `''` becomes undefined. `find` does the
  // same for an unknown meeting type or source, so a wrong value doesn't stop the recording from
  // starting.
  return {
    title: onlyText(title) || undefined,
    language: onlyText(language) || undefined,
    wiki: onlyText(wiki) || undefined,
    alsoSpoken: texts(alsoSpoken),
    summaryLanguage: onlyText(summaryLanguage),
    meetingType: MEETING_TYPES.find((type) => type === meetingType),
    source: SOURCES.find((one) => one === source),
  }
}
