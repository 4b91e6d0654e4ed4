// Saves the facts that are worth remembering from the summary of a meeting, once for each meeting.

import { dayOf } from '../../../shared/dates/days.ts'
import { aboutPlaceholderSpeaker } from '../../../shared/meetings/placeholder-speakers.ts'
import { stripAnchors } from '../../../shared/meetings/summary-anchors.ts'
import { meetingOfSource, meetingSource } from '../../../shared/memory-source.ts'
import { clip } from '../../../shared/text.ts'
import { number, rowsIn, texts } from '../../../shared/untrusted.ts'
import { withoutDates } from '../../../shared/words/particulars.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { assistJson } from '../../gateway/models.ts'
import { folderForId, hasSession } from '../../meetings/meeting-folders.ts'
import { mayMeetingQuoteMail } from '../../meetings/meeting-marks.ts'
import { saveMemory } from '../change-memories.ts'
import { loadMemories, readMemory } from '../memories.ts'
import { saveOrMergeMemory } from '../save-or-merge.ts'
import {
  distinctName,
  type FiledFact,
  fileMeetingFacts,
  MEETING_FACTS_MAX,
  MEETING_FACTS_SYSTEM,
  meetingFactsPrompt,
} from './fact-labels.ts'

interface MeetingWithFacts {
  id: string
  title: string
  /** ISO */
  startedAt?: string
  participants: string[]
  /** The name by which the summary calls the user; empty when unknown. */
  userName: string
}

interface FiledMeeting {
  at: number
  /** The names of the memories that the meeting has added or changed. */
  names: string[]
}

/**
 * An address, or the number of an account or phone. Mail and money would go there weeks later, and a guest may have given it for somebody
 * else's. The minutes still have it.
 */
const SAYS_WHERE = /\S@\S|(?:\d[ -]?){8}/

const MEETINGS_KEPT = 500
const DESCRIPTION_CHARS = 140
const TIMEOUT_MS = 30_000

const ledger = stateFile<Record<string, FiledMeeting>>(
  () => dataPath('memory', '.meetings.json'),
  (stored) => rowsIn(stored, ({ at, names }) => ({ at: number(at), names: texts(names) })),
)

const inFlight = new Map<string, Promise<string[]>>()

/** Returns the names of the memories that were added or changed. Errors of the model and the disk are not thrown. */
export async function rememberMeetingFacts(meeting: MeetingWithFacts, remember: string[]): Promise<string[]> {
  const { id } = meeting
  const facts = remember
    .map((fact) => stripAnchors(fact).trim())
    .filter((fact) => fact && !aboutPlaceholderSpeaker(fact) && !SAYS_WHERE.test(withoutDates(fact)))
    .slice(0, MEETING_FACTS_MAX)
  if (facts.length === 0 || inFlight.has(id) || ledger.read()[id]) return []
  const filing = fileFacts(meeting, facts).finally(() => inFlight.delete(id))
  inFlight.set(id, filing)
  return filing
}

async function fileFacts(meeting: MeetingWithFacts, facts: string[]): Promise<string[]> {
  const filed = fileMeetingFacts(facts, await labelsFor(meeting, facts), meeting.userName)
  const names = new Set<string>()
  let failures = 0
  for (const fact of filed) {
    // The meeting was deleted while the model was thinking, so nothing of it may be remembered.
    if (!hasSession(folderForId(meeting.id))) return []
    try {
      const { action, name } = await saveFact(meeting, fact)
      if (action !== 'noop') names.add(name)
    } catch {
      failures++
    }
  }
  // Nothing could be saved. The meeting isn't recorded as filed, so the next run tries again.
  if (failures > 0 && failures === filed.length) return []
  recordFiled(meeting.id, [...names])
  return [...names]
}

/** Asks a model how to label the facts. Returns null when that fails; the facts are saved anyway. */
async function labelsFor(
  { title, participants, userName }: MeetingWithFacts,
  facts: string[],
): Promise<Record<string, unknown> | null> {
  const messages = [
    { role: 'system' as const, content: MEETING_FACTS_SYSTEM },
    { role: 'user' as const, content: meetingFactsPrompt(title, participants, facts, userName) },
  ]
  const options = { fast: true, timeoutMs: TIMEOUT_MS, purpose: 'meeting' }
  return assistJson(messages, options).catch(() => null)
}

function saveFact({ id, title, startedAt = '' }: MeetingWithFacts, filed: FiledFact) {
  const { fact, name, type, people, topic } = filed
  const date = Date.parse(startedAt) || undefined
  return saveOrMergeMemory({
    name: isOfOtherOrigin(name, id) ? distinctName(filed) : name,
    description: clip(fact, DESCRIPTION_CHARS),
    type,
    body: fact,
    source: meetingSource(title, date ? dayOf(date) : undefined, id),
    quotesMail: mayMeetingQuoteMail(id),
    people: people.length > 0 ? people : undefined,
    topic,
    date,
    by: 'meeting',
  })
}

/** Whether a memory with that name comes from elsewhere than this meeting, so that it may be about something else. */
function isOfOtherOrigin(name: string, id: string): boolean {
  const memory = readMemory(name)
  return memory !== null && meetingOfSource(memory.source ?? '')?.id !== id
}

/** Gives the memories from a meeting its new title, also those that are just being saved. */
export async function renameOriginOfFacts(id: string, _from: string, title: string): Promise<void> {
  await inFlight.get(id)?.catch(() => {})
  for (const memory of await loadMemories()) {
    const origin = meetingOfSource(memory.source ?? '')
    if (origin?.id !== id) continue
    await saveMemory({
      ...memory,
      source: meetingSource(title, origin.date, id),
      by: 'meeting',
      date: 'keep',
    })
  }
}

/**
 * To be called when a meeting was deleted. Its facts may just be being saved, and are then waited for. Returns which memories it had
 * added or changed, and when.
 */
export async function forgetFiledMeeting(id: string): Promise<FiledMeeting> {
  await inFlight.get(id)?.catch(() => {})
  const filed = ledger.read()[id]
  if (!filed) return { at: 0, names: [] }
  ledger.change((meetings) => {
    delete meetings[id]
  })
  return filed
}

function recordFiled(id: string, names: string[]): void {
  const rows = Object.entries({ ...ledger.read(), [id]: { at: Date.now(), names } })
  const newest = rows.sort(([, one], [, other]) => other.at - one.at).slice(0, MEETINGS_KEPT)
  try {
    ledger.write(Object.fromEntries(newest))
  } catch {
    // The error is already logged. If the summary is written again, the facts will be recognised as known.
  }
}
