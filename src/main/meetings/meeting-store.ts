// Lists, reads, changes and deletes the stored meetings. Nothing is cached, since the local service, the import from
// the phone and the user's own tools write into the same folders.

import { readdirSync, rmSync, statSync } from 'node:fs'
import { dirname, join, sep } from 'node:path'
import type { MeetingListItem, MeetingRecord } from '../../shared/contract/meetings.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { displaySpeaker } from '../../shared/meetings/display-speaker.ts'
import { isLive } from '../../shared/meetings/meeting-status.ts'
import { isAutoMeetingTitle, UNTITLED_MEETING } from '../../shared/meetings/meeting-titles.ts'
import { isPlaceholderSpeaker } from '../../shared/meetings/placeholder-speakers.ts'
import { NOTES_OFFERED_MS } from '../../shared/meetings/usual-notes.ts'
import { flushSoon } from '../foundation/atomic-write.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { givingWay } from '../foundation/give-way.ts'
import { createHook } from '../foundation/hook.ts'
import { readText } from '../foundation/read-text.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { deleteWikiPage } from '../knowledge/pages.ts'
import { isListed } from '../service/active-session.ts'
import { readMeetingHealth } from './health.ts'
import { readInvite } from './invite.ts'
import {
  changeSession,
  closeSessionOnDisk,
  dayOfMeeting,
  folderForId,
  isSafeId,
  leafOf,
  MeetingNotFound,
  meetingsRoot,
  readSession,
  type SessionMeta,
  UNFINISHED,
} from './meeting-folders.ts'
import { pagesOfMeeting } from './meeting-page.ts'
import { retitleMeetingPage } from './meeting-page-blocks.ts'
import { isNotesOfferDismissed } from './notes-offer.ts'
import { isRecordedElsewhere, isRecordedHere } from './recorded-here.ts'
import { readScreenText } from './screen-text-file.ts'
import { shownSelfNames } from './speakers/shown-names.ts'
import { applySpeakerNames, PLACEHOLDER_NAME, withSpeakerNames } from './speakers/speaker-names.ts'
import { hasUtterances, isEmptyStart, isOrphanedStart, mendRecord } from './stray-starts.ts'
import { summaryGlance } from './summary/summary-glance.ts'
import { resolveSummary } from './summary/summary-source.ts'
import { parseTranscript, transcriptPath } from './transcript.ts'

/**
 * Called when a meeting has been deleted, with its last record and what could be told of it, so that other rooms delete what they keep
 * about it.
 */
export const meetingDeleted = createHook<[id: string, session: SessionMeta, told: string]>()

/** Called when it turns out that the recording of a meeting broke off earlier, and nobody has noticed. */
export const brokenOffFound = createHook<[id: string]>()

const DATE_FOLDER = /^\d{4}-\d{2}-\d{2}$/
/** The first versions had no folder for the day, and named the folders of meetings like this. */
const FLAT_FOLDER = /^\d{4}-\d{2}-\d{2}_\d{4}_[\da-f]+$/i

/** Returns the meetings, the newest first. Those in folders of later days than `lastDay` (YYYY-MM-DD) are left out. */
export async function listMeetings(
  limit = Number.POSITIVE_INFINITY,
  lastDay = '9999-12-31',
): Promise<MeetingListItem[]> {
  const meetings: MeetingListItem[] = []
  const giveWay = givingWay()
  for (const id of newestIds()) {
    if (meetings.length >= limit) break
    if (dayOfMeeting(id) > lastDay) continue
    const meeting = await readListItem(id, folderForId(id))
    if (meeting) meetings.push(meeting)
    await giveWay()
  }
  return sortByStart(meetings)
}

/** Puts the newest first. A meeting that was recorded in another time zone lies in the folder of the local day there. */
export function sortByStart(meetings: MeetingListItem[]): MeetingListItem[] {
  const startOf = ({ startedAt }: MeetingListItem) => Date.parse(startedAt) || 0
  return meetings.sort((one, other) => startOf(other) - startOf(one))
}

/** Returns the ids of all folders that may hold a meeting, those of the newest days first. */
export function* newestIds(): Generator<string> {
  const names = namesIn(meetingsRoot())
  const days = names.filter((name) => DATE_FOLDER.test(name))
  for (const day of days) {
    // A meeting with an unsafe id could not be opened, and must not keep the others from being listed.
    yield* namesIn(join(meetingsRoot(), day))
      .map((leaf) => `${day}/${leaf}`)
      .filter(isSafeId)
  }
  yield* names.filter((name) => FLAT_FOLDER.test(name))
}

/** Returns groups of meetings whose folders have the same name on different days. */
export function meetingsNamedAlike(): string[][] {
  return [...Map.groupBy(newestIds(), leafOf).values()].filter((ids) => ids.length > 1)
}

/** Returns the names in a folder. They begin with the day or the time, so in reverse order the newest come first. */
function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder).sort().reverse()
  } catch {
    return []
  }
}

/**
 * Returns a meeting as lists show it, or null when the folder holds no meeting, or only a start that never recorded
 * anything. Also repairs records that a crash has left wrong.
 */
export async function readListItem(id: string, folder: string): Promise<MeetingListItem | null> {
  if (id.endsWith(UNFINISHED)) return null
  const session = readOrMend(id, folder)
  if (!session) return null
  if (isEmptyStart(id, folder, session)) {
    if (isRecordedHere(folder)) void removeEmptyStart(id, session)
    return null
  }
  const transcript = statSync(transcriptPath(folder), { throwIfNoEntry: false })
  const isOrphaned = isOrphanedStart(id, folder, session, transcript?.mtimeMs)
  if (isOrphaned && closeSessionOnDisk(id, 'orphaned_start')) {
    console.warn(`[sessions] ${id}: closed an orphaned "recording" session the daemon never listed`)
    Object.assign(session, readSession(folder))
    if (!isRecordedElsewhere(folder) && hasUtterances(folder)) brokenOffFound.emit(id)
  }
  return {
    ...listItem(id, folder, session),
    hasTranscript: (transcript?.size ?? 0) > 0,
    ...summaryGlance(id, folder),
    ...invitation(folder, session),
  }
}

const readOrMend = (id: string, folder: string) => readSession(folder) ?? mendRecord(id, folder)

function listItem(id: string, folder: string, session: SessionMeta) {
  const { also_spoken, summary_language } = session
  return {
    id,
    title: session.title || UNTITLED_MEETING,
    startedAt: session.started_at ?? '',
    endedAt: session.ended_at,
    status: session.status || 'closed',
    language: session.language,
    ...(also_spoken.length > 0 && { alsoSpoken: also_spoken }),
    ...(summary_language && { summaryLanguage: summary_language }),
    wiki: session.wiki,
    participants: session.participants,
    folder,
    mode: session.mode,
    ...(session.kind === 'note' && { kind: session.kind }),
  }
}

/**
 * Returns how many people the notes could be sent to, and whether the user has dismissed that offer. Returns nothing
 * once it is too late to offer it.
 */
function invitation(
  folder: string,
  { started_at = '' }: SessionMeta,
): Pick<MeetingListItem, 'invited' | 'notesDismissed'> {
  if (Date.now() - Date.parse(started_at) >= NOTES_OFFERED_MS) return {}
  const invited = readInvite(folder).invitees.filter(
    (one) => one.email && !one.self && !one.resource && !one.declined,
  ).length
  if (invited === 0) return {}
  return { invited, ...(isNotesOfferDismissed(folder) && { notesDismissed: true }) }
}

const beingRemoved = new Set<string>()

async function removeEmptyStart(id: string, session: SessionMeta): Promise<void> {
  if (beingRemoved.has(id)) return
  beingRemoved.add(id)
  const reason = session.ended_reason || session.status
  console.log(`[sessions] ${id}: a start that never recorded (${reason}) — removing the folder`)
  await tryOrLog(`[sessions] ${id}: could not remove`, () => deleteMeeting(id))
  beingRemoved.delete(id)
}

export async function getMeeting(id: string): Promise<MeetingRecord | null> {
  const folder = folderForId(id)
  const item = await readListItem(id, folder)
  const session = item && readOrMend(id, folder)
  if (!session) return null
  const transcriptRaw = readText(transcriptPath(folder))
  const segments = applySpeakerNames(folder, parseTranscript(transcriptRaw))
  // The user is left out: the list says with whom the meeting was.
  const own = shownSelfNames(folder)
  const speakers = segments.map(displaySpeaker).filter((name) => !own.includes(name))
  const people = new Set([...withSpeakerNames(folder, item.participants), ...speakers])
  const health = readMeetingHealth(folder, session)
  const screenText = readScreenText(folder)
  return {
    ...item,
    participants: [...people].filter((name) => !PLACEHOLDER_NAME.test(name) && !isPlaceholderSpeaker(name)),
    segments,
    transcriptRaw,
    ...resolveSummary(id, item.wiki),
    ...(health && { health }),
    ...(screenText && { screenText }),
  }
}

/** Tells that a meeting has another title, which other rooms may have written down. */
export const meetingRenamed = createHook<[id: string, from: string, to: string]>()

const NOT_WHOLE: Texts = {
  en: "This meeting hasn't fully arrived from your other computer yet. Try again later.",
  zh: '这场会议还没有从你的另一台电脑完整同步过来，请稍后再试。',
}

/** Returns null when there is no such meeting. Throws while its record is still on its way from another computer. */
function sessionToChange(id: string, folder: string): SessionMeta | null {
  const session = readOrMend(id, folder)
  if (session && !readSession(folder)) throw new ErrorForUser(NOT_WHOLE)
  return session
}

/** Changes the title of a meeting. Does nothing when the title is blank or the meeting has been deleted. */
export async function setMeetingTitle(id: string, wanted: string): Promise<void> {
  const folder = folderForId(id)
  const title = wanted.trim()
  const session = title && sessionToChange(id, folder)
  if (!session) return
  changeSession(folder, { title })
  await tryOrLog(`[sessions] ${id}: Knowledge page not renamed`, () => retitleMeetingPage(id, title))
  if (session.title && session.title !== title) meetingRenamed.emit(id, session.title, title)
}

export const STILL_RECORDING: Texts = {
  en: 'This meeting is still recording — end it before deleting.',
  zh: '这场会议还在录音——先结束，再删除。',
}

/** What Ombrel could tell of a meeting elsewhere. */
function toldOf(id: string, { title = '', participants, wiki }: SessionMeta): string {
  const { summary, actionItems, waitingOn, followUps } = resolveSummary(id, wiki)
  const about = `About ${isAutoMeetingTitle(title) ? '' : title} with ${participants.join(', ')}:`
  return [about, summary, ...actionItems, ...waitingOn, ...followUps].join('\n')
}

export async function deleteMeeting(id: string): Promise<void> {
  const folder = folderForId(id)
  if (!folder.startsWith(meetingsRoot() + sep)) throw new Error(`unsafe delete path rejected: ${id}`)
  const session = sessionToChange(id, folder)
  if (!session) throw new MeetingNotFound()
  const { status = '', ended_at: endedAt } = session
  if (stillRecording({ id, status, endedAt, folder })) throw new ErrorForUser(STILL_RECORDING)
  const pages = pagesOfMeeting(id)
  const told = toldOf(id, session)
  // In one step: whoever is writing its summary would otherwise still find the meeting, and leave a new file in its folder.
  rmSync(folder, { recursive: true, force: true })
  flushSoon(dirname(folder))
  for (const { wiki, relPath } of pages) {
    await tryOrLog(`[sessions] ${id}: Knowledge page not removed`, () => deleteWikiPage(wiki, relPath))
  }
  meetingDeleted.emit(id, session, told)
}

/**
 * When nobody has spoken for this long, a meeting is over, even if its record says that it is running. That doesn't hold
 * for one that the local service is recording: the computer may have slept.
 */
const ZOMBIE_IDLE_MS = 30 * 60_000

export function stillRecording(
  meeting: Pick<MeetingListItem, 'id' | 'status' | 'endedAt' | 'folder'>,
): boolean {
  if (!isLive(meeting)) return false
  if (isListed(meeting.id)) return true
  const transcript = statSync(transcriptPath(meeting.folder), { throwIfNoEntry: false })
  return !transcript || Date.now() - transcript.mtimeMs <= ZOMBIE_IDLE_MS
}
