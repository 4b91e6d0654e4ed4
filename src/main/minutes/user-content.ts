// The meeting itself, as the model gets it: the transcript, and before it everything that helps to read it right. Other
// code finds the transcript after the last line "TRANSCRIPT:".

import { notesWithoutImages } from '../../shared/note-images.ts'
import { transcriptWithinBudget } from '../../shared/transcript-budget.ts'
import { readContext } from '../meetings/context.ts'
import { folderForId } from '../meetings/meeting-folders.ts'
import { readNotes } from '../meetings/notes.ts'
import { readScreenText } from '../meetings/screen-text.ts'

const MAX_ATTENDEES = 40
const DOCUMENTS_CHARS = 8000
const NOTES_CHARS = 4000
const SCREEN_CHARS = 15_000

export function userContent(id: string, transcript: string, participants: string[]): string {
  const folder = folderForId(id)
  const screenText = readScreenText(folder).trim()
  // The order matters: the transcript comes last, after all that helps to read it. Blocks without
  // content are empty strings and drop out below, but the transcript's heading stays even when
  // nothing was said.
  const blocks = [
    attendees(participants),
    isFromRoom(transcript) ? IN_ROOM : '',
    documents(readContext(folder)),
    notes(readNotes(id)),
    screenTerms(screenText),
    screen(screenText),
    `TRANSCRIPT:\n${transcriptWithinBudget(transcript)}`,
  ]
  return blocks.filter((block) => block).join('\n\n')
}

function attendees(participants: string[]): string {
  // Labels that name nobody are left out. The pattern has to match the whole name, so "You" goes
  // and "Youssef" stays.
  const names = participants
    .map((name) => name.trim())
    .filter((name) => name && !/^(?:you|others|speaker|me|我)$/i.test(name))
  if (names.length === 0) return ''
  return `ATTENDEES (names as the meeting application lists them; use these spellings):\n${names.slice(0, MAX_ATTENDEES).join(', ')}`
}

/**
 * One such heading at the start of a line is enough. The space after it is required, so "##
 * Roommate" doesn't count.
 */
const isFromRoom = (transcript: string) => /^## Room\s/m.test(transcript)

const IN_ROOM =
  'IN-ROOM RECORDING: this meeting was recorded on a phone lying in the room. Lines headed "Room" are everyone present, the user included, and the speakers are not separated. Attribute a task only when the words themselves say who owns it (a name, "I" right after a name was used, a direct address); otherwise list it without an owner. Never assume that the user said something. (A voice note is the exception: all of it is the user.)'

function documents(text: string): string {
  if (!text.trim()) return ''
  return `REFERENCE DOCUMENTS (background only, not part of what was said):\n${text.slice(0, DOCUMENTS_CHARS)}`
}

function notes(text: string): string {
  if (!text.trim()) return ''
  // The cut comes last, so the limit applies to the notes as they are after `notesWithoutImages`.
  const written = notesWithoutImages(text.trim()).slice(0, NOTES_CHARS)
  return `MY NOTES (typed by the user during the meeting; high priority):\n${written}`
}

function screenTerms(text: string): string {
  // These lines also occur in the full screen text, but that one is held to a budget; the headings
  // are taken from the whole text before it is shortened.
  const headings = screenHeadings(text)
  if (headings.length === 0) return ''
  return `TERMS SEEN ON SCREEN (headings and titles as they are written; use these spellings when the transcript sounds like them): ${headings.join(' · ')}`
}

function screen(text: string): string {
  if (!text) return ''
  return `SCREEN TEXT (read off the shared screen or slides during the meeting; [mm:ss] is when it was on screen. Use it for the written spelling of names, terms and numbers, and to know what was presented. What was only on screen and never discussed is context, not a decision or an action item):\n${transcriptWithinBudget(text, SCREEN_CHARS)}`
}

const MAX_HEADINGS = 40

/** What stands at the top of each capture and looks like a title. */
function screenHeadings(text: string): string[] {
  // Splits before each time stamp and keeps the stamp with its capture. The added line break lets
  // a stamp at the very start count too: "[00:05]\nRoadmap" gives an empty piece, which is
  // skipped, and one capture. Text before the first stamp is skipped as well, and empty text gives
  // no captures.
  const [, ...captures] = `\n${text}`.split(/\n(?=\[\d{2,3}:\d{2}\])/)
  // Keyed by lower case, so the first spelling seen wins: "Roadmap" and a later "ROADMAP" give one
  // heading, "Roadmap".
  const headings = new Map<string, string>()
  for (const capture of captures) {
    // The first line holds the stamp and is no candidate.
    const [, ...lines] = capture.split('\n')
    const top = lines
      .map((line) => line.trim())
      .filter((line) => line)
      .slice(0, 2)
    for (const line of top) {
      // A line that ends in a full stop or semicolon, Western or Chinese, is taken for a sentence;
      // one of a single character or of more than 40 is no title either.
      const isTitle = line.length >= 2 && line.length <= 40 && !/[.。;；]$/.test(line)
      if (isTitle && !headings.has(line.toLowerCase())) headings.set(line.toLowerCase(), line)
    }
  }
  // A map keeps the order of insertion, so the headings that were on screen first survive the
  // limit.
  return [...headings.values()].slice(0, MAX_HEADINGS)
}
