// Gathers what the model needs for this one turn besides the chat: the time, memories, knowledge pages, meetings and the
// calendar. This text comes after the chat, since it changes with each turn.

import type { ChatMessage } from '../../../../shared/contract/assist.ts'
import type { BotMessage } from '../../../../shared/contract/bot-chat.ts'
import { fullDate, timeOfDay } from '../../../../shared/dates/day-labels.ts'
import { inTime } from '../../../../shared/in-time.ts'
import { languageOfCode } from '../../../../shared/interface-language.ts'
import { userName } from '../../../account/user-name.ts'
import { connectedLine } from '../../../connections/server-discovery.ts'
import { loadMemories } from '../../../memory/memories.ts'
import { memoryPromptBlock } from '../../../memory/prompt/prompt-block.ts'
import { unreadPagesNote } from '../../../search/unread-pages.ts'
import { agentsLine } from '../../skills/skills-of-agents.ts'
import type { Turn } from '../../turn.ts'
import { type FoundPages, findPages } from './found-pages.ts'
import { googleSetup } from './google-setup.ts'
import { IMAGE_TURN_GUIDE, PREPARE_GUIDE } from './guides.ts'
import { liveCalendar } from './live-calendar.ts'
import { meetingReference } from './meeting-reference.ts'
import { openThread } from './open-thread.ts'

const HEAD =
  "[Context from Ombrel's own system for this turn — NOT written by the user. The user's message is the one above; answer that.]"

/** A message from Ombrel to the model. It isn't a system message, since those stand at the beginning of a request. */
export function contextMessage(...parts: string[]): ChatMessage {
  return { role: 'user', content: [HEAD, ...parts.filter(Boolean)].join('\n\n') }
}

/** Memories may take longer than the rest: without them the assistant would not know whom it is talking to. */
const MEMORY_MS = 5000
const PAGES_MS = 1500
/** There may be thousands. */
const MEETINGS_MS = 1500
const NAME_MS = 800
const SERVERS_MS = 800
const AGENTS_MS = 2500
/** The calendar is read over the network. */
const CALENDAR_MS = 6000

/** Returns the texts that may help to answer the newest of these rows, or to carry out the scheduled task in it. */
export async function gatherContext(
  chat: readonly BotMessage[],
  turn: Turn,
  task?: string,
): Promise<string[]> {
  const isMessage = turn.occasion === 'message'
  const newest = chat.at(-1)!
  const asked = task ?? newest.content
  // A scheduled task has nothing to do with the messages before it.
  const rows = isMessage ? chat : [{ ...newest, content: asked }]
  const [name, memories, pages, meeting, calendar, thread, servers, agents] = await Promise.all([
    gatheredInTime(NAME_MS, userName, ''),
    gatheredInTime(MEMORY_MS, () => knownMemories(asked, !isMessage), UNREAD_MEMORIES),
    gatheredInTime(PAGES_MS, () => findPages(rows), UNSEARCHED),
    gatheredInTime(MEETINGS_MS, () => meetingsMeant(rows, turn), ''),
    gatheredInTime(CALENDAR_MS, () => liveCalendar(asked, turn), ''),
    isMessage ? gatheredInTime(MEETINGS_MS, () => openThread(rows), '') : '',
    gatheredInTime(SERVERS_MS, async () => connectedLine(), ''),
    turn.mayHandOff ? gatheredInTime(AGENTS_MS, agentsLine, '') : '',
  ])
  turn.pages.push(...pages.pages)
  const { quotesOthers, quotesMail } = memories
  // Whoever invites the user has chosen the words there, so events are trusted as little as minutes.
  if (calendar) turn.recalled.push({ words: calendar, afterMinutes: true })
  turn.recalled.push({ words: memories.text, quotesOthers, quotesMail })
  const guides = [
    turn.images.length > 0 ? IMAGE_TURN_GUIDE : '',
    turn.writes === 'prepared' ? PREPARE_GUIDE : '',
  ]
  const lacking = pages === UNSEARCHED ? UNSEARCHED_NOTE : ''
  const knowledge = pages.block || unreadPagesNote() || lacking
  const setup = isMessage ? googleSetup() : ''
  const told = [
    clockLine(),
    name && `The user is ${name}.`,
    memories.rules,
    memories.text,
    servers,
    agents,
    knowledge,
    meeting,
    calendar,
    thread,
    ...guides,
    setup,
  ]
  // The rest says nothing of the user.
  turn.shown.push(memories.rules, memories.text, knowledge, meeting, calendar, thread, setup)
  return told
}

/** Tells a task which meetings it is about only if its words are clear, since nobody is there to be asked. */
async function meetingsMeant(rows: readonly BotMessage[], { occasion, language }: Turn): Promise<string> {
  if (occasion === 'ownTask') return ''
  const reference = await meetingReference(rows, languageOfCode(language))
  return occasion === 'message' || reference.includes('— RESOLVED:') ? reference : ''
}

/**
 * Returns the result of `gather`, or `otherwise` if it fails or takes longer than `ms`: an answer without this part is
 * better than none.
 */
async function gatheredInTime<Found>(
  ms: number,
  gather: () => Promise<Found>,
  otherwise: Found,
): Promise<Found> {
  try {
    return (await inTime(ms, gather())) ?? otherwise
  } catch (error) {
    console.warn('[bot] a part of the prompt is left out:', error)
    return otherwise
  }
}

// The model must know what it lacks, or it would answer that there is nothing.
const UNSEARCHED: FoundPages = { block: '', pages: [] }
const UNSEARCHED_NOTE =
  "The user's knowledge pages could not be searched in time for this message. If the answer may be there, call search_wiki."
const UNREAD_MEMORIES = {
  rules: '',
  text: 'Your memories could not be read in time for this message. If the answer may be there, call search_memory.',
  quotesOthers: false,
  quotesMail: false,
}

async function knownMemories(asked: string, background: boolean): Promise<typeof UNREAD_MEMORIES> {
  const known = await memoryPromptBlock(asked, { background })
  if (known.text || known.rules) return known
  return { ...known, text: (await loadMemories()).length === 0 ? 'You have no saved memories yet.' : '' }
}

/** The parts of the day, each with its last hour. */
const DAYPARTS: [lastHour: number, name: string][] = [
  [4, 'late night'],
  [8, 'early morning'],
  [11, 'morning'],
  [13, 'midday'],
  [17, 'afternoon'],
  [22, 'evening'],
  [23, 'late night'],
]

const MINUTE_MS = 60_000

function clockLine(): string {
  const now = new Date()
  const [, daypart] = DAYPARTS.find(([lastHour]) => now.getHours() <= lastHour)!
  const minute = now.getTime() - (now.getTime() % MINUTE_MS)
  return `Today is ${fullDate(now)}. Local time now: ${timeOfDay(now)} (${daypart}). Current epoch ms (minute-rounded): ${minute}. ${timeZone(now)}`
}

/** The model needs the offset for events in Google Calendar. If it doesn't know it, it uses that of London. */
function timeZone(now: Date): string {
  const format = new Intl.DateTimeFormat('en-US', { timeZoneName: 'longOffset' })
  const offset = format.formatToParts(now).find(({ type }) => type === 'timeZoneName')!.value
  return `Time zone: ${format.resolvedOptions().timeZone} (${offset}).`
}
