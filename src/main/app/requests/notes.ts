/*
 * Covers the offer to send meeting notes: its setting, the plan for a meeting, and the dismissal
 * of the offer. Sending puts a request in a queue, from which a page can list what is pending for
 * a meeting and cancel it by its pending id.
 */
import type { NotesRequests, NotesSendRequest } from '../../../shared/contract/notes.ts'
import { MAIL_LANGS } from '../../../shared/languages.ts'
import { flag, onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import { changeSettings, readSetting } from '../../foundation/settings.ts'
import { endNotesOffer } from '../../meetings/notes-offer.ts'
import { notesPlan } from '../../sharing/notes/notes-plan.ts'
import { cancelNotes, pendingNotesOf, queueNotes } from '../../sharing/notes/send-queue.ts'
import type { HandlersOf } from './handlers.ts'

export const notesHandlers: HandlersOf<NotesRequests> = {
  'notes:getOffer': () => readSetting('notesOffer'),
  'notes:setOffer': (on) => changeSettings({ notesOffer: flag(on) }),
  'notes:plan': (id) => notesPlan(text(id)),
  'notes:dismiss': (id) => endNotesOffer(text(id)),
  'notes:send': (request) => queueNotes(asNotesRequest(request)),
  'notes:cancel': (pendingId) => cancelNotes(text(pendingId)),
  'notes:pending': (id) => pendingNotesOf(text(id)),
}

/**
 * Rebuilds the request field by field, so nothing else that a page sends gets into the queue.
 */
function asNotesRequest(sent: unknown): NotesSendRequest {
  const { meetingId, recipients, sections, message, senderName, lang, copyToSelf } = record(sent)
  // The sections are a nested object and just as unknown as the rest, so they are read as a record
  // of their own.
  const { summary, decisions, actions, followUps, notes, transcript } = record(sections)
  // An unknown language leaves `lang` out altogether instead of setting it to undefined or to an
  // unsupported value.
  return {
    meetingId: text(meetingId),
    recipients: texts(recipients),
    sections: {
      summary: flag(summary),
      decisions: flag(decisions),
      actions: flag(actions),
      followUps: flag(followUps),
      notes: flag(notes),
      transcript: flag(transcript),
    },
    message: onlyText(message),
    senderName: onlyText(senderName),
    ...(MAIL_LANGS.includes(text(lang)) && { lang: text(lang) }),
    copyToSelf: flag(copyToSelf),
  }
}
