// Finds the open loops of a meeting in its summary and its lists of action items.

import { dayWords, shortDate } from '../../../shared/dates/day-labels.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { isLive } from '../../../shared/meetings/meeting-status.ts'
import { stripAnchors } from '../../../shared/meetings/summary-anchors.ts'
import { clip, inOneLine } from '../../../shared/text.ts'
import { userName } from '../../account/user-name.ts'
import { folderForId, hasSession } from '../../meetings/meeting-folders.ts'
import { getMeeting } from '../../meetings/meeting-store.ts'
import { renameSince } from '../../meetings/rename-speaker.ts'
import { speakerNames } from '../../meetings/speakers/speaker-names.ts'
import { getActionState } from '../../tasks/action-ticks.ts'
import { mutedCommitmentKeys, nudgeKey } from '../../tasks/commitment-nudges.ts'
import { changeLedger } from '../ledger.ts'
import type { FoundLoop, LoopCandidate } from '../loop.ts'
import { followUpMode } from '../mode.ts'
import { isSameMatterAs, mayBeAbout } from '../same-matter.ts'
import { MEETING_PROMPT } from './prompts.ts'
import { askModelForLoops, recordFoundLoops, searchOnce, wasSearched } from './search-text.ts'

const TIMEOUT_MS = 30_000
const MOST_LOOPS = 6
const MOST_LINES = 12
const TITLE_CHARS = 60

export interface MeetingNotes {
  id: string
  title: string
  /** ISO */
  startedAt?: string
  participants: string[]
  /** The name by which the summary calls the user, if it doesn't say "you". */
  userName?: string
  summary?: string
  /** What the user committed to. */
  actionItems: string[]
  /** What others owe the user. */
  waitingOn: string[]
  followUps: string[]
}

/**
 * Adds the open loops of a meeting to the ledger, once for each meeting. Never throws: when the model fails, the next
 * call tries again.
 */
export function searchMeeting(notes: MeetingNotes): Promise<void> {
  return searchOnce(notes.id, () => searchNotes(notes))
}

async function searchNotes(notes: MeetingNotes): Promise<void> {
  const { id } = notes
  const summary = stripAnchors(notes.summary ?? '').trim()
  const open = linesOf(notes).filter(isOpenIn(id))
  if (!summary && open.length === 0) {
    changeLedger(({ mined }) => {
      mined[id] = Date.now()
    })
    return
  }

  const names = speakerNames(id)
  const { loops, resolved } = await askModelForLoops(MEETING_PROMPT, {
    material: materialOf(notes, summary, open),
    mostLoops: MOST_LOOPS,
    timeoutMs: TIMEOUT_MS,
    purpose: 'meeting',
  })
  // The meeting was deleted while the model was thinking, so nothing of it may be stored.
  if (!hasSession(folderForId(id))) return
  // The lists are read again: lines may have been ticked meanwhile, and renaming a speaker changes the keys of the
  // lines.
  const lines = linesOf(renameSince(id, names, notes))
  const stillOpen = lines.filter(isOpenIn(id))
  const found = loops.map((loop) => ({ loop, line: lineOf(loop, lines) }))
  const kept = found.filter(
    ({ loop, line }) => loop.action === undefined || (line && stillOpen.includes(line)),
  )
  recordFoundLoops(
    id,
    { source: 'meeting', meeting: id },
    {
      loops: kept.map(({ loop, line }) => candidate(loop, notes, line)),
      resolved,
      settled: `settled in the meeting "${clip(notes.title, TITLE_CHARS)}"`,
      until: startOf(notes),
    },
  )
}

interface Line {
  /** The number by which the model refers to the line. */
  number: number
  text: string
  key: string
  /** Whether it is an action item of the user, and not something that others owe. */
  isOwn: boolean
}

function linesOf({ actionItems, waitingOn }: MeetingNotes): Line[] {
  return [...actionItems, ...waitingOn].map((item, number) => ({
    number,
    text: plain(item),
    key: itemKey(item),
    isOwn: number < actionItems.length,
  }))
}

const plain = (item: string) => inOneLine(stripAnchors(item))

/**
 * Returns a function that tells whether a line is neither ticked nor muted because the user has ignored it for days.
 */
function isOpenIn(id: string): (line: Line) => boolean {
  const ticked = getActionState(id)
  const muted = mutedCommitmentKeys()
  return ({ key }) => !ticked[key] && !muted.has(nudgeKey({ meetingId: id, key }))
}

function materialOf(notes: MeetingNotes, summary: string, lines: Line[]): string[] {
  const { title, participants, userName, followUps } = notes
  const day = dayOf(startOf(notes))
  const numbered = (wanted: Line[]) =>
    wanted.map(({ number, text }) => `${number}. ${text}`).join('\n') || '(none)'
  return [
    `MEETING: "${inOneLine(title)}" on ${day} — ${dayWords(day)}`,
    ...(participants.length > 0 ? [`PEOPLE: ${participants.slice(0, MOST_LINES).join(', ')}`] : []),
    `THE USER is "${userName || 'you'}" in these notes.`,
    'SUMMARY:',
    summary || '(none)',
    "ACTION ITEMS (the user's own):",
    numbered(lines.filter(({ isOwn }) => isOwn)),
    'WAITING ON (others owe the user):',
    numbered(lines.filter(({ isOwn }) => !isOwn)),
    ...(followUps.length > 0 ? ['', 'OTHER FOLLOW-UPS NOTED:'] : []),
    ...followUps.slice(0, MOST_LINES).map((item) => `- ${plain(item)}`),
  ]
}

function candidate(loop: FoundLoop, notes: MeetingNotes, line?: Line): LoopCandidate {
  const { id, title } = notes
  const at = startOf(notes)
  return {
    ...loop,
    evidence: {
      key: `meeting:${id}`,
      label: `the meeting "${clip(title, TITLE_CHARS)}" (${shortDate(at)})`,
      ...(loop.quote && { quote: loop.quote }),
      at,
    },
    links: { meetingId: id, ...(line && { actionKey: line.key }) },
  }
}

/** The line that a loop is. Some models count from one. */
function lineOf({ action, what }: FoundLoop, lines: Line[]): Line | undefined {
  if (action === undefined) return undefined
  const named = lines[action]
  if (named && mayBeAbout({ what }, named.text)) return named
  return lines.find(({ text }) => isSameMatterAs(what)(text)) ?? named
}

function startOf({ startedAt = '' }: MeetingNotes): number {
  return Date.parse(startedAt) || Date.now()
}

/** Searches a stored meeting. Returns "retry" when the model has failed, and "skip" when there is nothing to search. */
export async function searchStoredMeeting(id: string): Promise<'skip' | 'searched' | 'retry'> {
  if (followUpMode() === 'off') return 'skip'
  if (wasSearched(id)) return 'searched'
  const meeting = await getMeeting(id).catch(() => null)
  if (!meeting || isLive(meeting)) return 'skip'
  const { summary, actionItems, waitingOn, followUps } = meeting
  if (!summary && actionItems.length + waitingOn.length + followUps.length === 0) return 'skip'
  await searchMeeting({ ...meeting, userName: await userName() })
  return wasSearched(id) ? 'searched' : 'retry'
}
