// Writes down a meeting for the model: the transcript, and before it everything that helps to understand it. Other code
// finds the transcript by the last line "TRANSCRIPT:".

import { WEEKDAY_NAMES } from '../../../shared/dates/calendar-words.ts'
import { stampOf } from '../../../shared/dates/day-labels.ts'
import { notesWithoutImages } from '../../../shared/meetings/note-images.ts'
import { withoutRevisions } from '../../../shared/meetings/summary-revisions.ts'
import { inOneLine } from '../../../shared/text.ts'
import { passagesFor } from '../../../shared/words/passages.ts'
import { readInvite } from '../../meetings/invite.ts'
import { readDocumentTexts } from '../../meetings/meeting-documents.ts'
import { folderForId, readSession } from '../../meetings/meeting-folders.ts'
import { readNotes } from '../../meetings/notes.ts'
import { readScreenText } from '../../meetings/screen-text-file.ts'
import { expectedInvitees } from '../../meetings/speakers/expected-invitees.ts'

const MAX_ATTENDEES = 40
/** The most characters of documents and screen text, which are only background for the transcript. */
const MOST = { documents: 24_000, screen: 60_000 }
const MOST_WHEN_BRIEF = { documents: 8000, screen: 15_000 }

/** `isBrief` gives less background, for a model that can't read the whole meeting. */
export function userContent(
  id: string,
  transcript: string,
  participants: string[],
  { isBrief = false } = {},
): string {
  const folder = folderForId(id)
  const most = isBrief ? MOST_WHEN_BRIEF : MOST
  const screenText = readScreenText(folder).trim()
  const blocks = [
    date(readSession(folder)?.started_at),
    attendees(participants),
    invitation(folder, participants),
    isFromRoom(transcript) ? IN_ROOM : '',
    documents(relevantPassages(transcript, readDocumentTexts(folder), most.documents)),
    notes(withoutRevisions(readNotes(id))),
    screenTerms(screenText),
    // When there is too much screen text, passages from the whole meeting are picked.
    screen(passagesFor('', capturesIn(screenText), most.screen)),
    `TRANSCRIPT:\n${transcript}`,
  ]
  return blocks.filter((block) => block).join('\n\n')
}

/** Without it, the model guesses the year, and can't tell which day "Friday" is. */
function date(startedAt = ''): string {
  const start = Date.parse(startedAt)
  if (Number.isNaN(start)) return ''
  return `MEETING DATE: ${WEEKDAY_NAMES[new Date(start).getDay()]}, ${stampOf(start)}`
}

function attendees(participants: string[]): string {
  const names = participants
    .map((name) => name.trim())
    .filter((name) => name && !/^(?:you|others|speaker|me|我)$/i.test(name))
  if (names.length === 0) return ''
  return `ATTENDEES (names as the meeting application lists them; use these spellings):\n${names.slice(0, MAX_ATTENDEES).join(', ')}`
}

/** Addresses tell how companies are spelled. */
function invitation(folder: string, participants: string[]): string {
  const invite = readInvite(folder)
  const people = expectedInvitees(invite, () => participants)
    .filter(({ name, resource }) => name && !resource)
    .slice(0, MAX_ATTENDEES)
    .map(({ name, email }) => (email ? `${name} (${email.replace(/.*@/, '')})` : name))
  const title = invite.isTitled ? inOneLine(invite.title) : ''
  const lines = [title && `"${title}"`, people.join(', ')].filter(Boolean)
  if (lines.length === 0) return ''
  return `INVITATION (its title, and who was invited, with the domain of their address; not everybody may have come):\n${lines.join('\n')}`
}

const isFromRoom = (transcript: string) => /^## Room\s/m.test(transcript)

const IN_ROOM =
  'IN-ROOM RECORDING: this meeting was recorded on a phone lying in the room. Lines headed "Room" are everyone present, the user included, and the speakers are not separated. Attribute a task only when the words themselves say who owns it (a name, "I" right after a name was used, a direct address); otherwise list it without an owner. Never assume that the user said something. (A voice note is the exception: all of it is the user.)'

/** Picks those passages of long documents that the meeting was about. */
function relevantPassages(transcript: string, text: string, mostChars: number): string {
  return passagesFor(transcript, text.split('\n'), mostChars)
}

function documents(text: string): string {
  if (!text.trim()) return ''
  return `REFERENCE DOCUMENTS (background only, not part of what was said):\n${text}`
}

function notes(text: string): string {
  if (!text.trim()) return ''
  const written = notesWithoutImages(text.trim())
  return `MY NOTES (typed by the user during the meeting; high priority):\n${written}`
}

function screenTerms(text: string): string {
  const headings = screenHeadings(text)
  if (headings.length === 0) return ''
  return `TERMS SEEN ON SCREEN (headings and titles as they are written; use these spellings when the transcript sounds like them): ${headings.join(' · ')}`
}

function screen(text: string): string {
  if (!text) return ''
  return `SCREEN TEXT (read off the shared screen or slides during the meeting; [mm:ss] is when it was on screen. Use it for the written spelling of names, terms and numbers, and to know what was presented. What was only on screen and never discussed is context, not a decision or an action item):\n${text}`
}

const capturesIn = (text: string) => text.split(/\n(?=\[\d{2,3}:\d{2}\])/)

const MAX_HEADINGS = 40

/** Returns the lines at the top of each capture of the screen that look like titles. */
function screenHeadings(text: string): string[] {
  const [, ...captures] = capturesIn(`\n${text}`)
  const headings = new Map<string, string>()
  for (const capture of captures) {
    const [, ...lines] = capture.split('\n')
    const top = lines
      .map((line) => line.trim())
      .filter((line) => line)
      .slice(0, 2)
    for (const line of top) {
      const isTitle = line.length >= 2 && line.length <= 40 && !/[.。;；]$/.test(line)
      if (isTitle && !headings.has(line.toLowerCase())) headings.set(line.toLowerCase(), line)
    }
  }
  return [...headings.values()].slice(0, MAX_HEADINGS)
}
