// Writes into memories what the calendar and the recorded meetings show of the user's work: recurring meetings, dates,
// colleagues and usual places. A memory that somebody else has written or changed stays as it is.

import { createHash } from 'node:crypto'
import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import type { CalendarEvent } from '../../../shared/contract/calendar.ts'
import { dayOf, shiftDay } from '../../../shared/dates/days.ts'
import { byCharacters, errMsg } from '../../../shared/text.ts'
import { onlyText, rowsIn, text, texts } from '../../../shared/untrusted.ts'
import { EVENT_SOURCES } from '../../calendar/event-sources.ts'
import { fetchEvents } from '../../calendar/upcoming.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { readSetting } from '../../foundation/settings.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { readMeta } from '../../google/google-account.ts'
import { listMeetings } from '../../meetings/meeting-store.ts'
import { cleanAliases } from '../../memory/aliases-and-people.ts'
import { deleteMemory, saveMemory } from '../../memory/change-memories.ts'
import { lastWriter } from '../../memory/history.ts'
import { isAsLeftBy, loadMemories, readMemory } from '../../memory/memories.ts'
import { type CalendarMemoryPlan, HARVEST_DAYS, planCalendarMemories } from './calendar-candidates.ts'
import { type MemoryCandidate, withUniqueNames } from './memory-candidate.ts'
import { planMeetingPeople } from './people-met.ts'

interface Written {
  /** The end that was given to the memory last. */
  expires: string
  /** Tells whether the text is still the one that was written here. */
  hash?: string
  description?: string
  /** The search words that came with it. Those that are missing now were deleted by the user. */
  aliases?: string[]
}

const MEETINGS_READ = 150
const ROWS_KEPT_DAYS = 30

/** What was written into each memory. A row outlives its memory, so that a deleted memory doesn't come back. */
const ledger = stateFile<{ written: Record<string, Written> }>(
  () => dataPath('bot', 'calendar-memory.json'),
  ({ written }) => ({
    written: rowsIn(written, ({ expires, hash, description, aliases }) => ({
      expires: text(expires),
      hash: onlyText(hash),
      description: onlyText(description),
      aliases: texts(aliases),
    })),
  }),
)

/** Returns how many memories were written. */
export async function harvestCalendarMemories(): Promise<number> {
  const self = selfIdentities()
  const plan = planCalendarMemories(await eventsAhead(), self)
  const { rhythms, dated, people, places } = plan
  const colleagues = await withKnownNames(people)
  const names = new Set(colleagues.map(({ name }) => name))
  const met = await withKnownNames(planMeetingPeople(await listMeetings(MEETINGS_READ), self))
  followDeleted(plan)
  let count = 0
  for (const candidate of met.filter(({ name }) => !names.has(name))) {
    if (await attempt(candidate, 'meeting')) count++
  }
  for (const candidate of [...rhythms, ...dated, ...colleagues, ...places]) {
    if (await attempt(candidate, 'calendar')) count++
  }
  await dropMoved(plan)
  forgetOldRows()
  return count
}

/**
 * To be called when a meeting was deleted. The memories of its people name it and count it, so they go. The next night writes them again
 * from the meetings that are left.
 */
export async function forgetPeopleMet(participants: string[]): Promise<void> {
  for (const [name, row] of Object.entries(ledger.read().written)) {
    const memory = readMemory(name)
    const wasThere = memory?.people?.some((person) => participants.includes(person))
    if (!wasThere || memory?.source !== 'meeting' || !isUnchanged(memory, row)) continue
    await dropWritten(name)
  }
}

/** Returns the names and the address by which the user is invited, in lower case. */
function selfIdentities(): string[] {
  const { selfName } = readSetting('whoIsSpeaking')
  return [selfName, readMeta().email ?? ''].map((one) => one.trim().toLowerCase()).filter((one) => one)
}

async function eventsAhead(): Promise<CalendarEvent[]> {
  try {
    const { source, events, error } = await fetchEvents(HARVEST_DAYS)
    if (error || source === 'off') return []
    return (await EVENT_SOURCES[source].addAnswers?.(events)) ?? events
  } catch (error) {
    console.warn(`[memory-gardener] the calendar can't be read: ${errMsg(error)}`)
    return []
  }
}

/**
 * Gives a colleague the name of the memory that is already about them, which may be the user's own. Some invitations have
 * only an address, and would otherwise add a second memory.
 */
async function withKnownNames(people: MemoryCandidate[]): Promise<MemoryCandidate[]> {
  const known = (await loadMemories()).filter(({ type }) => type === 'person')
  const named = people.map((candidate) => {
    const [address = ''] = cleanAliases(candidate.aliases.filter((alias) => alias.includes('@')))
    const isSame = ({ name, aliases }: MemoryEntry) =>
      `person-${name}` === candidate.name || (address !== '' && aliases?.includes(address))
    const memory = readMemory(candidate.name) ? undefined : known.find(isSame)
    if (!memory) return candidate
    // The memory may have the full name, where the invitations now have only an address.
    const hasName = !address.startsWith(`${candidate.people?.[0]?.toLowerCase()}@`)
    return { ...candidate, name: memory.name, body: hasName ? candidate.body : memory.body }
  })
  return withUniqueNames(named)
}

/** When one memory can't be written, the others still are. */
const attempt = (candidate: MemoryCandidate, source: 'calendar' | 'meeting') =>
  tryOrLog(`[memory-gardener] ${candidate.name} was not written`, () => upsert(candidate, source))

/** Adds the memory, or brings it up to date if nobody else has changed it. Returns whether anything was written. */
async function upsert(candidate: MemoryCandidate, source: 'calendar' | 'meeting'): Promise<boolean> {
  const { name, expires } = candidate
  const row = ledger.read().written[name]
  const memory = readMemory(name)
  if (!memory) {
    if (row && isDeleted(name)) {
      // The row has to last as long as the meeting.
      ledger.change(({ written }) => {
        written[name] = { ...row, expires }
      })
      return false
    }
    return save({ ...candidate, source })
  }
  // Ombrel may have ended after it wrote the memory, and before it recorded that.
  const isOurs = (row && isUnchanged(memory, row)) || isAsLeftBy(['calendar'], memory)
  if (isOurs && memory.body !== candidate.body.trim()) {
    const { type, topic, aliases = [], people = [] } = memory
    const newAliases = candidate.aliases.filter((alias) => !row?.aliases?.includes(alias))
    return save({
      ...candidate,
      type,
      topic,
      aliases: [...aliases, ...newAliases],
      people: [...people, ...(candidate.people ?? [])],
    })
  }
  // An end that the user has removed or changed stays so.
  if (!row || memory.expires !== row.expires || memory.expires === expires) return false
  if (!(await saveMemory({ ...memory, expires, by: 'calendar', date: 'keep' }))) return false
  ledger.change(({ written }) => {
    written[name] = { ...row, expires }
  })
  return true
}

/** Whether a memory was deleted, or merged into another one. One that has only expired may come back. */
const isDeleted = (name: string) => !readMemory(name) && lastWriter(name) !== 'expiry'

/** When a meeting has moved whose memory was deleted, its new time gets no memory either. */
function followDeleted(plan: CalendarMemoryPlan): void {
  const { written } = ledger.read()
  const deleted = Object.entries(written).filter(([name, row]) => isGone(name, row, plan) && isDeleted(name))
  const slots = new Set(plan.rhythms.map(({ name }) => dayOfSlot(name)))
  const before = ({ name, description }: MemoryCandidate) =>
    deleted.filter(([other, row]) =>
      name.startsWith('rhythm-')
        ? // A meeting on each working day has a memory for each of them.
          dayOfSlot(other) === dayOfSlot(name) ||
          (withoutTime(other) === withoutTime(name) && !slots.has(dayOfSlot(other)))
        : other.startsWith('date-') && titleIn(row.description) === titleIn(description),
    )
  const moved = [...plan.rhythms, ...plan.dated].filter(
    (candidate) => !written[candidate.name] && !readMemory(candidate.name) && before(candidate).length > 0,
  )
  if (moved.length === 0) return
  ledger.change((now) => {
    for (const [name] of moved.flatMap(before)) delete now.written[name]
    for (const { name, expires, description } of moved) now.written[name] = { expires, description }
  })
}

const titleIn = (description = '') => description.replace(/ · [^·]*$/, '')

async function save(candidate: MemoryCandidate): Promise<boolean> {
  const { name, expires, body, description } = candidate
  if (!(await saveMemory({ ...candidate, by: 'calendar' }))) return false
  ledger.change(({ written }) => {
    const aliases = [...new Set([...(written[name]?.aliases ?? []), ...candidate.aliases])]
    written[name] = { expires, hash: hashOf(body), description, aliases }
  })
  return true
}

function hashOf(body: string): string {
  return createHash('sha1').update(body.trim()).digest('hex').slice(0, 12)
}

function isUnchanged({ body, description, expires }: MemoryEntry, row: Written): boolean {
  const isSameDescription = row.description === undefined || row.description === description
  return hashOf(body) === row.hash && isSameDescription && expires === row.expires
}

/**
 * Deletes the memory of a date that was moved or called off, and that of a recurring meeting which now takes place at another
 * time. While the user travels, the latter would otherwise leave a copy of each meeting for each time zone.
 */
async function dropMoved(plan: CalendarMemoryPlan): Promise<void> {
  for (const [name, row] of Object.entries(ledger.read().written)) {
    const memory = isGone(name, row, plan) ? readMemory(name) : null
    if (!memory || !isUnchanged(memory, row)) continue
    await dropWritten(name)
  }
}

async function dropWritten(name: string): Promise<void> {
  await deleteMemory(name, 'calendar')
  ledger.change(({ written }) => {
    delete written[name]
  })
}

/** Whether a meeting doesn't take place any more on the day, or at the time, for which its memory is named. */
function isGone(name: string, { expires }: Written, { rhythms, dates }: CalendarMemoryPlan): boolean {
  if (name.startsWith('rhythm-')) {
    const isSeries = rhythms.some((rhythm) => withoutTime(rhythm.name) === withoutTime(name))
    return isSeries && rhythms.every((rhythm) => rhythm.name !== name)
  }
  // A full calendar is only read up to some day. What comes later may still take place.
  const last = [...dates].sort(byCharacters).at(-1) ?? ''
  return name.startsWith('date-') && expires > dayOf(Date.now()) && name < last && !dates.has(name)
}

/** "rhythm-standup-mon-0930" without "-mon-0930" */
const withoutTime = (name: string) => name.replace(/-[a-z]{3}-\d{4}$/, '')
/** "rhythm-standup-mon-0930" without "-0930" */
const dayOfSlot = (name: string) => name.replace(/-\d{4}$/, '')

function forgetOldRows(): void {
  const oldest = shiftDay(dayOf(Date.now()), -ROWS_KEPT_DAYS)
  const rows = Object.entries(ledger.read().written)
  const kept = rows.filter(([, { expires }]) => expires >= oldest)
  if (kept.length < rows.length) ledger.write({ written: Object.fromEntries(kept) })
}
