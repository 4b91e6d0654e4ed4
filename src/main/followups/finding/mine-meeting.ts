// Finds the open loops of a meeting in its minutes.

import { dayWords, shortDate } from '../../../shared/dates/day-labels.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { isLive } from '../../../shared/meetings/meeting-status.ts'
import { stripAnchors } from '../../../shared/meetings/summary-anchors.ts'
import { clip, inOneLine } from '../../../shared/text.ts'
import { getSelfName, getShareSenderName } from '../../foundation/settings.ts'
import { folderForId, hasSession } from '../../meetings/meeting-folders.ts'
import { getMeeting } from '../../meetings/meeting-store.ts'
import { renameSince } from '../../meetings/speakers/rename-speaker.ts'
import { speakerNames } from '../../meetings/speakers/speaker-names.ts'
import { getActionState } from '../../tasks/action-ticks.ts'
import { mutedCommitmentKeys, nudgeKey } from '../../tasks/commitment-nudges.ts'
import { changeLedger } from '../ledger.ts'
import type { LoopCandidate, MinedLoop } from '../loop.ts'
import { followUpMode } from '../mode.ts'
import { askForLoops, keepFound, searchOnce, wasSearched } from './find-loops.ts'
import { MEETING_PROMPT } from './prompts.ts'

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
  /** As the minutes call the user; they may say "you" instead. */
  userName?: string
  summary?: string
  /** What the user committed to. */
  actionItems: string[]
  /** What others owe the user. */
  waitingOn: string[]
  followUps: string[]
}

/** Adds a meeting's loops to the ledger, once. Never fails: a meeting that no model has read is left for another try. */
export function mineMeeting(notes: MeetingNotes): Promise<void> {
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
  const { loops, resolved } = await askForLoops(MEETING_PROMPT, {
    material: materialOf(notes, summary, open),
    mostLoops: MOST_LOOPS,
    timeoutMs: TIMEOUT_MS,
    purpose: 'meeting',
  })
  // Deleted while the model read: nothing of it may come back.
  if (!hasSession(folderForId(id))) return
  // What was ticked meanwhile is no loop any more. A speaker's new name has given the lines new keys.
  const lines = linesOf(renameSince(id, names, notes))
  const stillOpen = lines.filter(isOpenIn(id))
  const kept = loops.filter(({ action }) => action === undefined || stillOpen.includes(lines[action]!))
  keepFound(
    id,
    { source: 'meeting', meeting: id },
    {
      loops: kept.map((loop) => candidate(loop, notes, lines)),
      resolved,
      settled: `settled in the meeting "${clip(notes.title, TITLE_CHARS)}"`,
      until: startOf(notes),
    },
  )
}

interface Line {
  /** By which the model names it. */
  number: number
  text: string
  key: string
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

/** Tells which lines the user has neither dealt with nor left alone for days. */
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

function candidate(loop: MinedLoop, notes: MeetingNotes, lines: Line[]): LoopCandidate {
  const { id, title } = notes
  const at = startOf(notes)
  const line = loop.action === undefined ? undefined : lines[loop.action]
  return {
    ...loop,
    evidence: {
      key: `meeting:${id}`,
      label: `the meeting "${clip(title, TITLE_CHARS)}" (${shortDate(at)})`,
      ...(loop.quote && { quote: loop.quote }),
      at,
    },
    links: { meetingId: id, ...(line?.isOwn && { actionKey: line.key }) },
  }
}

function startOf({ startedAt = '' }: MeetingNotes): number {
  return Date.parse(startedAt) || Date.now()
}

/** Searches the minutes as they are stored. "retry" when no model has read them yet, "skip" when there is nothing to read. */
export async function mineMeetingById(id: string): Promise<'skip' | 'mined' | 'retry'> {
  if (followUpMode() === 'off') return 'skip'
  if (wasSearched(id)) return 'mined'
  const meeting = await getMeeting(id).catch(() => null)
  if (!meeting || isLive(meeting)) return 'skip'
  const { summary, actionItems, waitingOn, followUps } = meeting
  if (!summary && actionItems.length + waitingOn.length + followUps.length === 0) return 'skip'
  await mineMeeting({ ...meeting, userName: getShareSenderName() || getSelfName().trim() })
  return wasSearched(id) ? 'mined' : 'retry'
}
