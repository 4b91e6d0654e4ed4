// Has a model, the curator, look through the memories, and applies what `garden-plan.ts` accepts of its wishes.

import { isDeepStrictEqual } from 'node:util'
import type { MemoryEntry, MemoryMeta } from '../../../shared/contract/bot-memory.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { isUsersOwnSource, mayQuoteMail } from '../../../shared/memory-source.ts'
import { excerpt } from '../../../shared/text.ts'
import { userName } from '../../account/user-name.ts'
import { lastingWork, mayBeginUnasked } from '../../foundation/running-work.ts'
import { readSetting } from '../../foundation/settings.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { assistJson } from '../../gateway/models.ts'
import { journalEntriesSince, withoutEvents } from '../../knowledge/journal.ts'
import { confirmMemories, deleteMemory, saveMemory, setMemoryAliases } from '../../memory/change-memories.ts'
import { deletedAtNight } from '../../memory/history.ts'
import { loadMemories, memoriesChangedSince, readMemory } from '../../memory/memories.ts'
import { memoryNeighborsOf } from '../../memory/neighbours.ts'
import { CURATOR_PROMPT } from './curator-prompt.ts'
import { isTended, MOST, MOST_BODY_CHARS, type PlannedSave, planGarden } from './garden-plan.ts'
import { parseWishes } from './garden-reply.ts'
import { rememberTyped, typedSince } from './typed-in-chat.ts'

const DAY_MS = 24 * 60 * 60_000
const FEWEST = 5
/** So many memories are looked through as a whole each time. */
const FEW = 100
const CURATOR = { timeoutMs: 240_000, maxTokens: 16_384 }
const CAPTURED_DAYS = 7
const CAPTURED_CHARS = 6000
const LISTING_CHARS = 150_000
/** The longest list of memories, with their names and all, that a model can still read. */
const MOST_LISTING_CHARS = 200_000
/** How much of each memory is shown: the first length with which all of them fit. */
const BODY_CHARS = [MOST_BODY_CHARS, 1200, 600]

interface Look {
  /** When the curator has looked last. */
  since: number
  /** Whether to look through all memories, and not only through those that changed and those most like them. */
  isFull: boolean
  /** What the user keeps elsewhere. */
  sources: string
  areSourcesNew: boolean
}

/**
 * Has the memories tidied if anything is new since the last time. Returns whether that was so. Throws when the curator gives no
 * usable reply, and then nothing has changed.
 */
export async function gardenMemories({ since, isFull, sources, areSourcesNew }: Look): Promise<boolean> {
  const { broughtBack } = deletedAtNight()
  await confirmMemories([...broughtBack])
  const all = (await loadMemories()).filter((memory) => !isTended(memory))
  const changed = (await memoriesChangedSince(since)).filter((memory) => !isTended(memory))
  const capturedSince = Math.max(since, Date.now() - CAPTURED_DAYS * DAY_MS)
  // The titles of events in the journal are often from other people.
  const dictated = latestOf(journalEntriesSince(capturedSince).filter(withoutEvents))
  const messages = await typedSince(capturedSince)
  const typed = latestOf(messages.map(({ text, at }, index) => `- chat ${index + 1} (${dayOf(at)}): ${text}`))
  const isEnough = changed.length > 0 && all.length >= FEWEST
  if (!isEnough && dictated.length + typed.length === 0 && !areSourcesNew) return false

  const listed = await memoriesToList(all, changed, isFull)
  const chars = bodyShown(listed)
  const names = [await userName(), readSetting('whoIsSpeaking').selfName]
  const self = [...new Set(names)].filter((name) => name)
  const question = [
    `TODAY: ${dayOf(Date.now())}${self.length > 0 ? `\nTHE USER: ${self.join(' / ')}` : ''}`,
    ...(listed.length < all.length
      ? [
          `NOTE: this is a SUBSET (${listed.length} of ${all.length}). Memories not shown may already exist; prefer merging within what you see and be conservative about proposing new ones.`,
        ]
      : []),
    `MEMORIES (${listed.length}), the newest first:`,
    ...listed.map((memory) => blockOf(memory, chars)),
    ...(dictated.length > 0
      ? ['RECENT CAPTURES (dictation journal) — source word "dictation":', dictated.join('\n')]
      : []),
    ...(typed.length > 0
      ? ['TYPED IN THE CHAT — source word "chat" with the number of the message:', typed.join('\n')]
      : []),
    ...(isFull || areSourcesNew
      ? ["OTHER SOURCES (current state of the user's own notes, reminders and pages):", sources]
      : []),
  ].join('\n\n')
  const reply = await assistJson(
    [
      { role: 'system', content: CURATOR_PROMPT },
      { role: 'user', content: question },
    ],
    CURATOR,
  )
  const wishes = parseWishes(reply)
  if (!wishes) throw new Error('the curator gave no usable reply')
  const learnt = wishes.filter(({ action, message }) => action === 'save' && message)
  // These come first, so that a memory isn't deleted because the user has corrected a part of it.
  const inOrder = learnt.toSorted((one, other) => one.message! - other.message!)
  for (const wish of inOrder.slice(0, MOST.added)) {
    const said = messages[wish.message! - 1]
    if (!said || !mayBeginUnasked()) continue
    await attempt(() => lastingWork('memory', () => rememberTyped(wish, said)))
  }
  if (!mayBeginUnasked()) throw new Error('the account is changing')

  // What the user has brought back after another night isn't joined or deleted again.
  const shown = listed.filter(({ name, body }) => body.length <= chars && !broughtBack.has(name))
  // A memory that was added meanwhile must not be taken for a new name.
  const seesMail = listed.some(mayQuoteMail)
  const tidying = wishes.filter((wish) => !learnt.includes(wish))
  const plan = planGarden(tidying, { all: await loadMemories(), shown, self, dictated, seesMail })
  let changes = 0
  for (const save of plan.saves) if (await attempt(() => applySave(save))) changes++
  for (const { memory, wish } of plan.aliases) {
    const { aliases, topic, people } = wish
    if (isUntouched(memory)) {
      await attempt(() => setMemoryAliases(memory.name, memory.aliases ?? aliases, { topic, people }))
    }
  }
  for (const memory of plan.deletes) if (await attempt(() => deleteAsSeen(memory))) changes++
  const confirmed = await confirmMemories(shown.filter(isAsSeen).map(({ name }) => name))
  console.log(
    `[memory-gardener] ${listed.length} memories looked through: ${changes} changes of ${wishes.length} wished for, ${confirmed} confirmed`,
  )
  return true
}

/** Returns the latest of these texts, as many as there is room for. */
function latestOf(texts: string[]): string[] {
  const latest: string[] = []
  let room = CAPTURED_CHARS
  for (const text of texts.toReversed()) {
    if (room <= 0) break
    latest.unshift(excerpt(text, 0, room))
    room -= text.length
  }
  return latest
}

/**
 * Chooses the memories to look through: what is new first, then what is most like it, or all others. When there are too
 * many, chance decides which of the others are left out, so that each has its turn some time.
 */
async function memoriesToList(
  all: MemoryEntry[],
  changed: MemoryMeta[],
  isFull: boolean,
): Promise<MemoryEntry[]> {
  const changedNames = new Set(changed.map(({ name }) => name))
  const news = thatFit(all.filter(({ name }) => changedNames.has(name)))
  // A correction may have no word in common with what it corrects. And without any news, the curator only looks for new memories, and
  // has to know those that exist.
  const seesAll = isFull || all.length <= FEW || news.length === 0
  const others = seesAll ? shuffled(all) : await neighboursOf(news)
  const names = new Set(thatFit([...new Set([...news, ...others])]).map(({ name }) => name))
  return all.filter(({ name }) => names.has(name))
}

async function neighboursOf(memories: MemoryEntry[]): Promise<MemoryEntry[]> {
  const neighbours: MemoryEntry[] = []
  for (const { name } of memories) {
    for (const { memory } of await memoryNeighborsOf(name)) neighbours.push(memory)
  }
  return neighbours
}

function shuffled(memories: MemoryEntry[]): MemoryEntry[] {
  const drawn = memories.map((memory) => ({ memory, at: Math.random() }))
  return drawn.sort((one, other) => one.at - other.at).map(({ memory }) => memory)
}

/** Returns the first of these memories, as many as a model can read. */
function thatFit(memories: MemoryEntry[]): MemoryEntry[] {
  let length = 0
  const end = memories.findIndex((memory) => {
    length += blockOf(memory, BODY_CHARS.at(-1)!).length
    return length > MOST_LISTING_CHARS
  })
  return end < 0 ? memories : memories.slice(0, end)
}

function bodyShown(memories: MemoryEntry[]): number {
  const lengthWith = (chars: number) =>
    memories.reduce((sum, { body }) => sum + Math.min(body.length, chars), 0)
  return BODY_CHARS.find((chars) => lengthWith(chars) <= LISTING_CHARS) ?? BODY_CHARS.at(-1)!
}

function blockOf(memory: MemoryEntry, chars: number): string {
  const { name, type, status, topic, people, sensitive, source, description, aliases, updatedAt, body } =
    memory
  return [
    `### ${name}${body.length > chars ? ' (body cut)' : ''}`,
    `type: ${type}${status ? ' (unconfirmed)' : ''}`,
    `topic: ${topic ?? '(none)'}`,
    ...(people ? [`people: ${people.join(', ')}`] : []),
    ...(sensitive ? ['private: yes'] : []),
    ...(isUsersOwnSource(source) ? [] : [`source: ${source}`]),
    `description: ${description}`,
    `aliases: ${aliases?.join(', ') ?? '(none)'}`,
    `updated: ${dayOf(updatedAt)}`,
    excerpt(body, 0, chars),
  ].join('\n')
}

/** When one change fails, the others are still made. */
const attempt = (change: () => Promise<unknown>) =>
  tryOrLog('[memory-gardener] a change was not made', change)

/** The user may have changed the memory while the curator was thinking, or only marked it as private. */
function isUntouched(memory: MemoryEntry): boolean {
  const undated = (entry: MemoryEntry | null) => ({ ...entry, updatedAt: 0 })
  return isDeepStrictEqual(undated(readMemory(memory.name)), undated(memory))
}

/** Whether a memory still says what the curator has read. */
function isAsSeen({ name, body, description, type, expires }: MemoryEntry): boolean {
  const now = readMemory(name)
  return now?.body === body && now.description === description && now.type === type && now.expires === expires
}

async function applySave({ input, parts }: PlannedSave): Promise<boolean> {
  const isNameFree = parts.some(({ name }) => name === input.name) || !readMemory(input.name)
  if (!isNameFree || !parts.every(isUntouched)) return false
  const saved = await saveMemory(input)
  // Its parts may only go once all of them are in the new memory.
  if (saved?.body !== input.body.trim()) return false
  for (const part of parts) if (part.name !== saved.name) await deleteAsSeen(part)
  return true
}

async function deleteAsSeen(memory: MemoryEntry): Promise<boolean> {
  return isUntouched(memory) && (await deleteMemory(memory.name, 'gardener')) !== null
}
