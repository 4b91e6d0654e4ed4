// Stores what Ombrel notices about how it is used. Habits are learned from this.

import type { MeetingType } from '../../../shared/contract/recording.ts'
import { MEETING_TYPES } from '../../../shared/meetings/meeting-type-labels.ts'
import { inOneLine } from '../../../shared/text.ts'
import { isRecord, list, number, onlyText, record, rowsOf, text } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { stateFile } from '../../foundation/state-file.ts'

/** How one meeting was set up. */
interface Pick {
  type: MeetingType
  /** The language that was spoken in the meeting. */
  language: string
  at: number
}

/** Meetings that take place again and again under nearly the same title. */
export interface Series {
  /** The title of the latest meeting. */
  title: string
  /** How its last meetings were set up, the oldest first. */
  picks: Pick[]
}

export interface Contact {
  email: string
  /** The message in which the user gave the address. */
  context: string
  count: number
  lastAt: number
}

interface HabitsLedger {
  /** The series by what the titles of their meetings have in common. */
  meetings: Record<string, Series>
  /** The minutes of the day for which reminders were set, the oldest first. */
  reminders: { minute: number; at: number }[]
  /** The contacts by their email address. */
  contacts: Record<string, Contact>
  /** How often the user did something, for each hour of the day. */
  hours: number[]
  /** When each skill was used last. */
  skillsUsed: Record<string, number>
  /** The text that each habit's memory was last given. */
  wrote: Record<string, string>
  /** The description that each habit's memory was last given. */
  described: Record<string, string>
}

const PER_SERIES = 8
const MAX_SERIES = 60
const MAX_REMINDERS = 60
const MAX_CONTACTS = 80

const file = stateFile<HabitsLedger>(() => dataPath('bot', 'habits.json'), readLedger)

export const readHabits = file.read

/** Changes the ledger. Never throws, since a habit is not worth disturbing what the user is doing. */
export function changeHabits(edit: (ledger: HabitsLedger) => void): void {
  try {
    file.change((ledger) => {
      edit(ledger)
      prune(ledger)
    })
  } catch {
    // The error is already logged.
  }
}

function prune(ledger: HabitsLedger): void {
  for (const series of Object.values(ledger.meetings)) series.picks = series.picks.slice(-PER_SERIES)
  keepLatest(ledger.meetings, MAX_SERIES, ({ picks }) => picks.at(-1)?.at ?? 0)
  ledger.reminders = ledger.reminders.slice(-MAX_REMINDERS)
  keepLatest(ledger.contacts, MAX_CONTACTS, ({ lastAt }) => lastAt)
}

function keepLatest<Row>(rows: Record<string, Row>, most: number, timeOf: (row: Row) => number): void {
  const latestLast = Object.entries(rows).sort(([, one], [, other]) => timeOf(one) - timeOf(other))
  for (const [key] of latestLast.slice(0, -most)) delete rows[key]
}

function readLedger(stored: Record<string, unknown>): HabitsLedger {
  const { meetings, reminders, contacts, hours, skillsUsed, wrote, described } = stored
  return {
    meetings: rowsOf(meetings, readSeries),
    reminders: list(reminders).flatMap((row) => {
      const { minute, at } = record(row)
      return isNumber(minute) && isNumber(at) ? [{ minute, at }] : []
    }),
    contacts: rowsOf(contacts, readContact),
    hours: Array.from({ length: 24 }, (_, hour) => number(list(hours)[hour])),
    skillsUsed: rowsOf(skillsUsed, (at) => (isNumber(at) ? at : undefined)),
    wrote: rowsOf(wrote, onlyText),
    described: rowsOf(described, onlyText),
  }
}

function readSeries(row: unknown, key: string): Series | undefined {
  const { title, picks } = record(row)
  if (!Array.isArray(picks)) return undefined
  return { title: inOneLine(text(title)) || key, picks: picks.flatMap(readPick) }
}

function readPick(row: unknown): Pick[] {
  const { type: stored, language, at } = record(row)
  const type = MEETING_TYPES.find((one) => one === stored)
  return type && typeof language === 'string' && isNumber(at) ? [{ type, language, at }] : []
}

function readContact(row: unknown): Contact | undefined {
  if (!isRecord(row)) return undefined
  const { email, context, count, lastAt } = row
  if (typeof email !== 'string' || !isNumber(count)) return undefined
  return { email, context: text(context), count, lastAt: number(lastAt) }
}

function isNumber(value: unknown): value is number {
  return Number.isFinite(value)
}
