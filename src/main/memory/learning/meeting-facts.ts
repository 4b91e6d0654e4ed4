// Remembers what the minutes of a meeting found worth remembering, once for each meeting.

import { dayOf } from '../../../shared/dates/days.ts'
import { aboutPlaceholderSpeaker } from '../../../shared/meetings/placeholder-speakers.ts'
import { stripAnchors } from '../../../shared/meetings/summary-anchors.ts'
import { meetingOfSource, meetingSource } from '../../../shared/memory-source.ts'
import { clip } from '../../../shared/text.ts'
import { number, rowsIn, texts } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { assistJson } from '../../gateway/models.ts'
import { folderForId, hasSession } from '../../meetings/meeting-folders.ts'
import { readMemory } from '../memories.ts'
import { saveOrMergeMemory } from '../save-or-merge.ts'
import {
  type FiledFact,
  fileMeetingFacts,
  MEETING_FACTS_MAX,
  MEETING_FACTS_SYSTEM,
  meetingFactsPrompt,
  nameApart,
} from './fact-labels.ts'

interface MeetingWithFacts {
  id: string
  title: string
  /** ISO */
  startedAt?: string
  participants: string[]
  /** As the minutes call the user; empty while unknown. */
  userName: string
}

interface FiledMeeting {
  at: number
  /** Of the memories that it left or changed. */
  names: string[]
}

const MEETINGS_KEPT = 500
const DESCRIPTION_CHARS = 140
const TIMEOUT_MS = 30_000

const ledger = stateFile<Record<string, FiledMeeting>>(
  () => dataPath('memory', '.meetings.json'),
  (stored) => rowsIn(stored, ({ at, names }) => ({ at: number(at), names: texts(names) })),
)

const inFlight = new Set<string>()

/** Answers the names of the memories that the meeting left or changed. Never fails. */
export async function rememberMeetingFacts(meeting: MeetingWithFacts, remember: string[]): Promise<string[]> {
  const { id } = meeting
  const facts = remember
    .map((fact) => stripAnchors(fact).trim())
    .filter((fact) => fact && !aboutPlaceholderSpeaker(fact))
    .slice(0, MEETING_FACTS_MAX)
  if (facts.length === 0 || inFlight.has(id) || ledger.read()[id]) return []
  inFlight.add(id)
  try {
    return await fileFacts(meeting, facts)
  } finally {
    inFlight.delete(id)
  }
}

async function fileFacts(meeting: MeetingWithFacts, facts: string[]): Promise<string[]> {
  const filed = fileMeetingFacts(facts, await labelsFor(meeting, facts), meeting.userName)
  const names = new Set<string>()
  let failures = 0
  for (const fact of filed) {
    // Deleted while the model read: nothing of it may come back.
    if (!hasSession(folderForId(meeting.id))) return []
    try {
      const { action, name } = await saveFact(meeting, fact)
      if (action !== 'noop') names.add(name)
    } catch {
      failures++
    }
  }
  // Without a note that they are filed, the next run tries again.
  if (failures > 0 && failures === filed.length) return []
  recordFiled(meeting.id, [...names])
  return [...names]
}

/** Null when no model answers: the facts are kept all the same. */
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
    name: isOfOtherOrigin(name, id) ? nameApart(filed) : name,
    description: clip(fact, DESCRIPTION_CHARS),
    type,
    body: fact,
    source: meetingSource(title, date ? dayOf(date) : undefined, id),
    people: people.length > 0 ? people : undefined,
    topic,
    date,
    by: 'meeting',
  })
}

/** Whether there is a memory of that name that this meeting did not leave: it may be about something else. */
function isOfOtherOrigin(name: string, id: string): boolean {
  const memory = readMemory(name)
  return memory !== null && meetingOfSource(memory.source ?? '')?.id !== id
}

function recordFiled(id: string, names: string[]): void {
  const rows = Object.entries({ ...ledger.read(), [id]: { at: Date.now(), names } })
  const newest = rows.sort(([, one], [, other]) => other.at - one.at).slice(0, MEETINGS_KEPT)
  try {
    ledger.write(Object.fromEntries(newest))
  } catch {
    // The store has logged it. Should the minutes be written again, the facts are found to be known.
  }
}
