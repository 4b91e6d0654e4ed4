// The tool with which the assistant changes the notes, the summary or the title of a meeting. The user has to see a new
// summary before it replaces the old one, which is kept in the notes. The transcript is never changed.

import type { MeetingRecord } from '../../../shared/contract/meetings.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { withUsualMarks } from '../../../shared/meetings/loose-marks.ts'
import { ownItems, withMark, withMarksOf } from '../../../shared/meetings/lost-marks.ts'
import { NOTED, stripMoments } from '../../../shared/meetings/summary-anchors.ts'
import { quotedRevision, REVISIONS } from '../../../shared/meetings/summary-revisions.ts'
import { excerpt, inOneLine, localDateStamp } from '../../../shared/text.ts'
import { trimmed } from '../../../shared/untrusted.ts'
import { folderForId, isSafeId, readSession } from '../../meetings/meeting-folders.ts'
import { markMeeting } from '../../meetings/meeting-marks.ts'
import { setMeetingTitle } from '../../meetings/meeting-store.ts'
import {
  noteSection,
  withHeadingsFrom,
  withNoteSection,
  withNoteSectionReplaced,
} from '../../meetings/note-sections.ts'
import { changeNotes, readNotes } from '../../meetings/notes.ts'
import { whatIsGone } from '../../memory/kept-words.ts'
import { correctMinutes } from '../../summaries/summary-edit.ts'
import { pushToAll } from '../../windows/push.ts'
import { type Args, type CallOnCard, did, didNot, objectWith, type Tool, type ToolResult } from '../tool.ts'
import { marksOfText } from '../trust/others-words.ts'
import type { HeldCall, Turn } from '../turn.ts'
import { markdownOnCard } from './markdown-on-card.ts'
import { findMeeting, MEETING_NOT_FOUND, markMinutes } from './meeting-tools.ts'
import { type Minutes, minutesIn, minutesText } from './minutes-text.ts'

const TITLE_CHARS = 120

const SUMMARY_HELD =
  'HELD — the summary is not changed yet. The user sees the complete new summary on a card below your reply, with a button to approve it, so do not repeat it: say in one sentence what changes and that the previous version stays in the Notes. Do not call this tool again in this turn.'

/** What the card says that a call does. */
const ON_CARD = {
  title: { en: 'Rename a meeting', zh: '给会议改名' },
  summary: { en: 'Replace the summary of a meeting', zh: '替换会议纪要' },
  // What is left out stays, so this must not read like a whole summary.
  lists: { en: 'Replace a list in the minutes of a meeting', zh: '替换会议纪要里的列表' },
  section: { en: 'Replace a part of the notes of a meeting', zh: '替换会议笔记的一部分' },
  notes: { en: 'Write into the notes of a meeting', zh: '写进会议笔记' },
} satisfies Record<string, Texts>

function nameOfMeeting(args: Args): string {
  const id = trimmed(args.id)
  return (isSafeId(id) && readSession(folderForId(id))?.title) || id
}

function onCard({ args }: HeldCall): CallOnCard {
  const part = changedPart(args)
  const label = part === 'summary' ? { en: 'New summary', zh: '新纪要' } : { en: 'New text', zh: '新内容' }
  return {
    title: [ON_CARD[part], nameOfMeeting(args)],
    details: [
      [{ en: 'Heading', zh: '小标题' }, trimmed(args.heading)],
      [label, markdownOnCard(stripMoments(trimmed(args.text)))],
    ],
  }
}

function changedPart(args: Args): keyof typeof ON_CARD {
  const part = trimmed(args.part)
  if (part === 'summary') return minutesIn(trimmed(args.text)).summary ? 'summary' : 'lists'
  return part === 'title' ? 'title' : rewritesSection(args) ? 'section' : 'notes'
}

export const updateMeeting: Tool = {
  name: 'update_meeting',
  description: [
    "Change one of the user's own meeting records. This is the only way to do it.",
    'part "notes" adds a section to the meeting\'s Notes: evaluations, later decisions, corrections of what the transcript says (the transcript itself is never edited). mode "append" is the default; "replace_section" rewrites the section with that heading: pass all of it, with the change in it.',
    `part "summary" replaces the whole summary: pass the complete new text, never a diff, and keep the marks at the end of its points, such as [@12:03], [@notes] and [@internal]. To change one of its lists ("## Action items", "## Waiting on others", "## Follow-ups"), pass that list, complete and below its heading; what you leave out stays. The previous version is kept in the Notes under '${REVISIONS}'. Summary changes always need the user's go-ahead: the call is held until they have seen the whole new text on a card.`,
    'part "title" renames the meeting.',
    "Which part: 'the summary is wrong / missing X' is summary; 'write this into the meeting / keep this with the meeting' is notes; a correction of transcript wording is notes with the heading 'Correction'; when unsure, notes, and say so.",
  ].join(' '),
  parameters: objectWith(['id', 'part', 'text'], {
    id: { type: 'string', description: 'Meeting id from list_recent_meetings or read_meeting' },
    part: { type: 'string', enum: ['notes', 'summary', 'title'] },
    text: {
      type: 'string',
      description: 'Markdown to write: the note section body, the complete new summary, or the new title',
    },
    heading: {
      type: 'string',
      description: "notes only: section title, e.g. 'Interview evaluation', 'Decision', 'Correction'",
    },
    mode: {
      type: 'string',
      enum: ['append', 'replace_section'],
      description: 'notes only (default append)',
    },
  }),
  status: { en: 'Updating the meeting record…', zh: '正在更新会议记录…' },
  writes: true,
  onCard,
  reaches: 'nobody',
  changes(args) {
    const part = changedPart(args)
    if (part === 'section') return [nameOfMeeting(args), trimmed(args.heading)]
    return part === 'notes' ? '' : nameOfMeeting(args)
  },
  async asksFirst({ id, part, text }) {
    if (trimmed(part) !== 'summary' || !trimmed(text)) return null
    const meeting = await findMeeting(id)
    return meeting && { about: `the summary of ${meeting.id}`, text: SUMMARY_HELD }
  },
  async run(args, turn) {
    const text = trimmed(args.text)
    if (!trimmed(args.id)) return didNot('Missing meeting id — find it with list_recent_meetings.')
    if (!text) return didNot('Nothing to write — pass the text.')
    const meeting = await findMeeting(args.id)
    if (!meeting) return didNot(MEETING_NOT_FOUND)
    markMeeting(meeting.id, marksOfText(text, turn))
    const part = trimmed(args.part)
    if (part === 'title') return rename(meeting, text)
    return part === 'summary' ? replaceSummary(meeting, text) : writeNote(meeting, text, args, turn)
  },
}

async function rename({ id }: MeetingRecord, text: string): Promise<ToolResult> {
  const title = excerpt(inOneLine(text), 0, TITLE_CHARS)
  await setMeetingTitle(id, title)
  pushToAll('meetings:summaryUpdated', { id })
  return did(`Renamed the meeting to "${title}".`)
}

async function replaceSummary(meeting: MeetingRecord, given: string): Promise<ToolResult> {
  const { id, title, segments } = meeting
  const changed = minutesIn(withUsualMarks(given), title)
  const before = minutesText(partsOf(meeting, changed))
  // A model may forget the marks of what isn't for other people, and they would then get it. It may also repeat that from another part.
  const copied = withMarksOf(minutesText(meeting), minutesText({ ...meeting, ...changed }))
  const marked = withMark(NOTED, copied, ownItems(readNotes(id), segments))
  const corrected = partsOf({ ...changed, ...minutesIn(marked) }, changed)
  const isRevised = before !== '' && before !== minutesText(corrected)
  if (isRevised) {
    await changeNotes(id, (notes) => withRevision(notes, before))
  }
  await correctMinutes(id, corrected)
  pushToAll('meetings:summaryUpdated', { id })
  const where = isRevised ? `; the previous version is in the Notes under "${REVISIONS}"` : ''
  return did(`Summary of "${title}" replaced${where}.`)
}

/** The notes with an earlier version of the summary or of one of their own sections. */
function withRevision(notes: string, before: string): string {
  const kept = quotedRevision(withHeadingsFrom(4, before))
  return withNoteSection(notes, noteSection(REVISIONS, `### ${localDateStamp()}\n\n${kept}`))
}

/** Those parts of the minutes that the model has sent back. */
function partsOf(minutes: Minutes, sent: Minutes): Minutes {
  return Object.fromEntries(Object.keys(sent).map((part) => [part, minutes[part as keyof Minutes]]))
}

async function writeNote(meeting: MeetingRecord, text: string, args: Args, turn: Turn): Promise<ToolResult> {
  const { id, title } = meeting
  const heading = inOneLine(trimmed(args.heading)).replace(/^#+ /, '') || `Note (${localDateStamp()})`
  const section = noteSection(heading, text)
  let before: string | undefined
  await changeNotes(id, (notes) => {
    const replaced = rewritesSection(args) ? withNoteSectionReplaced(notes, section) : null
    before = replaced?.before
    if (!replaced) return withNoteSection(notes, section)
    return replaced.before === section ? notes : withRevision(replaced.notes, replaced.before)
  })
  if (before === undefined) return did(`Added "${heading}" in the notes of "${title}".`)
  const gone = whatIsGone(before, section)
  if (gone) markMinutes(meeting, turn)
  return did(`Updated "${heading}" in the notes of "${title}".${gone}`)
}

function rewritesSection({ mode }: Args): boolean {
  return trimmed(mode) === 'replace_section'
}
