// Builds the notes of a meeting that the user sends to its participants: an email, and a page that opens from its
// links. The notes have the parts that the user has chosen, such as the summary, the action items or the transcript.

import type { MeetingRecord } from '../../../shared/contract/meetings.ts'
import type { NotesSections } from '../../../shared/contract/share.ts'
import { type InterfaceLanguage, languageOfCode, textIn } from '../../../shared/interface-language.ts'
import { everybodyIn } from '../../../shared/meetings/everybody.ts'
import { ErrorForUser } from '../../foundation/error-for-user.ts'
import { readInvite } from '../../meetings/invite.ts'
import { withSpeakerNames } from '../../meetings/speakers/speaker-names.ts'
import { meetingForOthers } from '../meeting-for-others.ts'
import type { Snapshot } from '../page-snapshot.ts'
import { firstName } from '../sender-name.ts'
import { sharedTranscript } from '../shared-transcript.ts'
import { type NotesEmail, notesEmail } from './notes-email.ts'
import { notesLanguage, notesWhen } from './notes-language.ts'
import { notesMarkdown } from './notes-markdown.ts'
import { notesParts } from './notes-parts.ts'
import { translateEmail } from './translate-notes.ts'

interface BuiltNotes extends Snapshot {
  email: NotesEmail
  /** The code of the language in which the email is written. */
  lang: string
}

/**
 * Returns the page and the email. The page is always in the language of the summary, and the email is translated if
 * `wanted` is another language. Throws a sentence for the user if the notes can't be built.
 */
export async function buildNotes(
  id: string,
  sections: NotesSections,
  senderName: string,
  wanted?: string,
): Promise<BuiltNotes> {
  const { meeting, notes } = await meetingForOthers(id, sections.notes)
  if (meeting.summaryDraft) {
    throw new ErrorForUser({
      en: 'The summary is still being written — send it in a minute, once it’s done.',
      zh: '纪要还在写——稍等片刻，写好后再发送。',
    })
  }
  const language = notesLanguage(meeting)
  const lang = wanted ?? language
  // The gateway words its part of the email in one of these languages.
  const frame = languageOfCode(lang)
  const when = notesWhen(meeting.startedAt, meeting.endedAt, frame)
  const attendees = shortenedNames(attendeesOf(meeting, senderName), frame)
  const parts = notesParts(meeting, firstName(senderName))
  if (parts.isUnclear && sections.summary !== sections.decisions) {
    throw new ErrorForUser({
      en: 'Ombrel can’t tell the decisions from the rest of this summary — send both the summary and the decisions, or neither.',
      zh: 'Ombrel 分不清这份纪要里哪些是决定——「概述」和「决定」请都勾选，或都不勾选。',
    })
  }
  const transcript = sections.transcript ? sharedTranscript(meeting, senderName) : ''

  const markdown = notesMarkdown(
    meeting,
    parts,
    sections,
    { notes, transcript },
    { language: languageOfCode(language), when, attendees },
  )
  const email = notesEmail(meeting, parts, sections, notes, { lang: frame, when, attendees })
  return {
    title: meeting.title,
    markdown,
    assets: [],
    lang,
    email: lang === language ? email : await translateEmail(email, meeting.title, lang),
  }
}

/**
 * Returns the names of the invitees. If it is uncertain whether the invitation belongs to this meeting, returns those
 * who were there instead.
 */
function attendeesOf({ folder, participants }: MeetingRecord, senderName: string): string[] {
  const { isTitled, invitees } = readInvite(folder)
  if (!isTitled || invitees.length === 0) return everybodyIn(participants, senderName)
  const invited = invitees.filter(({ resource, declined }) => !resource && !declined)
  const called = invited.map(
    ({ name, email = '', self }) => name || (self && senderName) || email.split('@')[0]!,
  )
  // The text of the notes has the names as the user has corrected them.
  const names = withSpeakerNames(folder, called)
  // The calendar may not call the user by the name that they sign with.
  const hasUser = invited.some(({ self }) => self)
  return [...new Set(hasUser ? names : everybodyIn(names, senderName))]
}

const MOST_NAMES = 8
const SHOWN_NAMES = 6

function shortenedNames(names: string[], lang: InterfaceLanguage): string[] {
  if (names.length <= MOST_NAMES) return names
  const rest = textIn(lang, { en: `and ${names.length - SHOWN_NAMES} others`, zh: `等 ${names.length} 人` })
  return [...names.slice(0, SHOWN_NAMES), rest]
}
