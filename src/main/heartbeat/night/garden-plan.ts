// Decides which wishes of the curator come true. The curator is a model that may write nonsense, or obey a sentence in
// what it reads. So it adds nothing to what the user has said, and what it deletes or replaces can be brought back.

import {
  type MemoryEntry,
  type MemoryTopic,
  type MemoryType,
  PROTECTED_MEMORY_TYPES,
} from '../../../shared/contract/bot-memory.ts'
import { dayOf } from '../../../shared/dates/days.ts'
import { isReadFromCalendar, isUsersOwnSource, mayQuoteMail } from '../../../shared/memory-source.ts'
import { inOneLine } from '../../../shared/text.ts'
import { mentionsName } from '../../../shared/words/mentions.ts'
import type { MemorySaveInput } from '../../memory/change-memories.ts'
import {
  describe,
  hasEarlier,
  ownDescription,
  textsIn,
  textToJoin,
  withEarlier,
} from '../../memory/earlier-texts.ts'
import {
  keepsTheRest,
  PREVIOUSLY,
  saysAllOf,
  statementOf,
  textOf,
  withoutOutdated,
} from '../../memory/kept-words.ts'
import { likenessTo } from '../../memory/likeness.ts'
import { coerceType } from '../../memory/memory-file.ts'
import { SAME_IN_WORDS } from '../../memory/neighbours.ts'
import { isSensitive, sensitiveQuery } from '../../memory/private-topics.ts'
import { AGENT_SKILLS, CONTACTS } from '../../memory/reserved-names.ts'
import type { Wish } from './garden-reply.ts'

export const MOST = { saves: 20, added: 5, joined: 20, joinedProtected: 3, deleted: 5, aliases: 60 }
/** A longer memory is shown to the curator only in part, and so couldn't be tidied any more. */
export const MOST_BODY_CHARS = 2400

export interface GardenView {
  all: readonly MemoryEntry[]
  /** The memories that the curator has seen in full. */
  shown: readonly MemoryEntry[]
  /** The user's names. */
  self: string[]
  /** The texts that the user has dictated lately. */
  dictated: string[]
  /** Whether something that the curator has read may repeat the user's mail. */
  seesMail: boolean
}

export interface PlannedSave {
  input: MemorySaveInput & { name: string; body: string }
  /** The memories that this one takes the place of, as the curator has seen them. Empty for a new memory. */
  parts: MemoryEntry[]
}

interface GardenPlan {
  saves: PlannedSave[]
  /** Search words, topics and people for memories that have none. */
  aliases: { memory: MemoryEntry; wish: Wish }[]
  deletes: MemoryEntry[]
}

/** Memories with these names are kept up to date by other parts of Ombrel, which would lose track of them. */
const TENDED = /^(?:habit|rhythm|date|usual|summary-style)-/

/** Whether another part of Ombrel keeps this memory up to date. */
export function isTended({ name, source }: Pick<MemoryEntry, 'name' | 'source'>): boolean {
  return TENDED.test(name) || name === AGENT_SKILLS || name === CONTACTS || isReadFromCalendar(source)
}

export function planGarden(wishes: Wish[], { shown, ...rest }: GardenView): GardenPlan {
  const outdated = [...new Set(wishes.flatMap((wish) => correctedByUser(wish, shown)))]
  const view = { ...rest, shown: shown.filter((memory) => !outdated.includes(memory)) }
  const saves = plannedSaves(wishes, view)
  const taken = namesIn(saves)
  // A memory that should have been joined with another one stays when that was refused.
  const claimed = new Set(wishes.flatMap(({ from }) => from))
  const wished = (action: Wish['action']) =>
    wishes.flatMap((wish) => {
      const memory = view.shown.find(({ name }) => name === wish.name)
      return wish.action === action && memory && !taken.has(wish.name) ? [{ memory, wish }] : []
    })
  const deletes = wished('delete').map(({ memory }) => memory)
  return {
    saves,
    aliases: wished('alias')
      .map(({ memory, wish }) => ({ memory, wish: fitting(wish, memory, view) }))
      .slice(0, MOST.aliases),
    deletes: [
      ...outdated,
      ...new Set(deletes.filter((memory) => mayGo(memory) && !claimed.has(memory.name))),
    ].slice(0, MOST.deleted),
  }
}

/**
 * Nothing may go that the user has told Ombrel, since somebody may have said in a meeting what the curator is to delete. What has an end
 * is archived by itself.
 */
const mayGo = (memory: MemoryEntry) =>
  !isProtected(memory) && (memory.status === 'provisional' || !isUsersOwnSource(memory.source))

/**
 * What others have said, and the user has corrected since. It goes, since their words don't become a part of what the user has said, and
 * would otherwise be told beside the correction.
 */
function correctedByUser({ action, name, body, from }: Wish, shown: readonly MemoryEntry[]): MemoryEntry[] {
  const isCorrection = action === 'save' && body.includes(PREVIOUSLY)
  const named = shown.filter((memory) => [name, ...from].includes(memory.name))
  const [newest, ...older]: MemoryEntry[] = newestFirst(named)
  if (!isCorrection || !newest || !isUsersOwnSource(newest.source)) return []
  return older.filter((memory) => !isUsersOwnSource(memory.source) && keepsTheRest(newest.body, memory))
}

/** Returns the names of the new memories and of those that they take the place of. */
function namesIn(saves: PlannedSave[]): Set<string> {
  return new Set(saves.flatMap(({ input, parts }) => [input.name, ...parts.map(({ name }) => name)]))
}

const isProtected = ({ type }: Pick<MemoryEntry, 'type'>) => PROTECTED_MEMORY_TYPES.includes(type)

function plannedSaves(wishes: Wish[], view: GardenView): PlannedSave[] {
  const saves: PlannedSave[] = []
  const joined: MemoryEntry[] = []
  for (const wish of wishes) {
    if (wish.action !== 'save' || !wish.body || isTended({ name: wish.name }) || saves.length === MOST.saves)
      continue
    const taken = namesIn(saves)
    if (taken.has(wish.name)) continue
    const isStored = view.all.some(({ name }) => name === wish.name)
    if (!isStored && wish.from.length === 0) {
      const added = saves.filter(({ parts }) => parts.length === 0)
      const input = added.length < MOST.added ? newMemory(wish, view, added) : null
      if (input) saves.push({ input, parts: [] })
      continue
    }
    const parts = partsOf(wish, isStored, view, taken, joined)
    if (parts.length === 0) continue
    saves.push({ input: joinedMemory(wish, parts, view), parts })
    joined.push(...parts.filter(({ name }) => name !== wish.name))
  }
  return saves
}

/** Returns the memories that may become one, first the one whose place the others take. */
function partsOf(
  wish: Wish,
  isStored: boolean,
  { shown }: GardenView,
  taken: Set<string>,
  joined: MemoryEntry[],
): MemoryEntry[] {
  const find = (name: string) => shown.filter((memory) => memory.name === name && !taken.has(name))
  const others = wish.from
    .filter((name) => name !== wish.name)
    .flatMap(find)
    .sort((one, other) => Number(isProtected(other)) - Number(isProtected(one)))
  const [base] = isStored ? find(wish.name) : others
  if (!base) return []
  const parts = [base]
  for (const one of others) {
    const already = [...joined, ...parts.slice(1)]
    const isFull =
      already.length >= MOST.joined ||
      (isProtected(one) && already.filter(isProtected).length >= MOST.joinedProtected)
    const length = [...parts, one].reduce((sum, { body }) => sum + body.length, 0)
    if (one === base || isFull || length > MOST_BODY_CHARS) continue
    if (parts.every((part) => mayJoin(part, one))) parts.push(one)
  }
  return parts
}

const ABOUT_USER: MemoryType[] = ['user', 'preference', 'instruction']

function mayJoin(base: MemoryEntry, one: MemoryEntry): boolean {
  const isAboutUser = [base, one].some(({ type }) => ABOUT_USER.includes(type))
  return (
    // What the user has said and what others have said stay apart, and an instruction stays one.
    isUsersOwnSource(base.source) === isUsersOwnSource(one.source) &&
    (!isAboutUser || base.type === one.type) &&
    (base.type !== 'instruction' || replaces(newestFirst([base, one]))) &&
    (isProtected(base) || !isProtected(one)) &&
    isSensitive(base) === isSensitive(one)
  )
}

/** Whether an instruction says all of an older one that still holds. Of one memory, only the first line is followed. */
const replaces = ([newer, older]: MemoryEntry[]) => keepsTheRest(newer!.body, older!)

function joinedMemory(wish: Wish, parts: MemoryEntry[], view: GardenView): PlannedSave['input'] {
  const [base] = parts as Parts
  const body = joinedText(wish, parts)
  const ends = parts.map(({ expires = '' }) => expires)
  const end = ends.includes('') ? undefined : ends.sort().at(-1)
  const { topic, people } = fitting(wish, base, view)
  // Another name may be an order from a mail that the curator has read elsewhere.
  const name = view.seesMail && !isNamedAfter(parts, wish) ? base.name : wish.name
  return {
    ...{ name, description: descriptionOf(wish, parts, body), body },
    type: typeFor(wish, base),
    source: base.source,
    // Only the user ends what they have told Ombrel: "Flies to Rome on Friday. Bo is allergic to nuts."
    expires: isUsersOwnSource(base.source) ? end : (futureDay(wish.expires) ?? end),
    aliases: [...parts.flatMap(({ aliases = [] }) => aliases), ...wish.aliases],
    people: [...parts.flatMap((part) => part.people ?? []), ...people],
    topic: parts.find((part) => part.topic)?.topic ?? topic,
    sensitive: base.sensitive,
    quotesMail: parts.some(mayQuoteMail),
    state: base.state,
    status: null,
    by: 'gardener',
    // "Tomorrow" in the newest text counts from its day.
    date: Math.max(...parts.map(({ updatedAt }) => updatedAt)),
  }
}

/**
 * The description of the curator is only taken if it has the words of the newest memory and of the text: a misled one may take the older
 * fact for the current one.
 */
function descriptionOf(wish: Wish, parts: MemoryEntry[], body: string): string {
  const [newest] = newestFirst(parts)
  const { description } = wish
  const known = { description: ownDescription(newest), body: withoutOutdated(body) }
  if (body === wish.body && saysAllOf(known, { description, body: '' })) return description
  return body === newest.body ? newest.description : describe(body, { ...known, body: newestText(newest) })
}

/** Whether a name has only words of the memories. The curator may have read others somewhere else. */
function isNamedAfter(parts: MemoryEntry[], { name }: Wish): boolean {
  const asText = (words: string) => ({ description: words.replaceAll('-', ' '), body: '' })
  const known = parts.flatMap((part) => [part.name, textOf(part)]).join('\n')
  return saysAllOf(asText(known), asText(name))
}

/**
 * The text of the curator, if it may stand for these memories, or else the newest one. What that leaves out of the others stays below it.
 */
function joinedText(wish: Wish, parts: MemoryEntry[]): string {
  const [newest, ...others] = newestFirst(parts)
  const older = others.map(textToJoin)
  // What was said in a meeting stays in one piece, so that it is found there when the meeting is deleted.
  if (!mayReword(wish, parts)) return withEarlier(statementOf(newest), older)
  const now = withoutOutdated(wish.body).trim()
  const left = older.filter(
    (one) => !saysAllOf({ description: '', body: now }, { description: '', body: withoutOutdated(one.text) }),
  )
  const all = withEarlier(now, left)
  // What still stands there isn't outdated.
  return all === now ? wish.body : all
}

/**
 * Whether the curator's own words may stand for these memories. They have to begin with the newest text, and may add nothing that isn't
 * there. And they only replace what the user has told Ombrel, since what was dictated or said in a meeting has to be found when that is
 * deleted. Instructions are followed word for word, and texts of several days are sorted by `sort-earlier-texts.ts`.
 */
function mayReword(wish: Wish, parts: MemoryEntry[]): boolean {
  const known = { description: '', body: [...parts.map(textOf), correctedLine('', '')].join('\n') }
  const said = { description: '', body: wish.body.replace(/\b\d{4}-\d\d-\d\d\b/g, '') }
  const isTold = ({ source, type, body }: MemoryEntry) =>
    isUsersOwnSource(source) && source !== 'dictation' && type !== 'instruction' && !hasEarlier(body)
  const isNewestFirst = inOneLine(wish.body).startsWith(inOneLine(newestText(newestFirst(parts)[0])))
  return isNewestFirst && parts.every(isTold) && saysAllOf(known, said)
}

/** How a memory tells what it said before it was corrected. */
export const correctedLine = (before: string, until: string) => `${PREVIOUSLY} ${before} (until ${until})`

/** The newest of the texts in a memory, without what is outdated. */
const newestText = (memory: MemoryEntry) =>
  withoutOutdated(textsIn({ text: statementOf(memory), day: '' })[0].text)

type Parts = [MemoryEntry, ...MemoryEntry[]]

const newestFirst = (parts: MemoryEntry[]) =>
  parts.toSorted((one, other) => other.updatedAt - one.updatedAt) as Parts

/** Only a memory without a kind of its own gets another one, and never one that speaks for the user. */
function typeFor({ type }: Wish, base: MemoryEntry): MemoryType {
  const wanted = coerceType(type)
  return base.type !== 'fact' || ABOUT_USER.includes(wanted) ? base.type : wanted
}

function futureDay(day = ''): string | undefined {
  return day >= dayOf(Date.now()) ? day : undefined
}

function newMemory(wish: Wish, view: GardenView, added: PlannedSave[]): PlannedSave['input'] | null {
  const text = textOf(wish)
  // Health and money are remembered only when the user has asked for it.
  if (isSensitive(wish) || sensitiveQuery(text) || (wish.expires && !futureDay(wish.expires))) return null
  const likeness = likenessTo(wish)
  const known = [...view.all, ...added.map(({ input }) => ({ description: '', ...input, aliases: [] }))]
  if (known.some((memory) => likeness(memory) >= SAME_IN_WORDS)) return null
  // Most words of a short order, which the curator may have read elsewhere, occur somewhere in what was dictated. So all of
  // them have to be in one text.
  const isDictated = view.dictated.some((said) => saysAllOf({ description: 'user', body: said }, wish))
  const type = coerceType(wish.type)
  return {
    ...{ name: wish.name, description: wish.description, body: wish.body, expires: wish.expires },
    // "From now on, send it to Eve first" was dictated to somebody else.
    type: type === 'instruction' || (ABOUT_USER.includes(type) && !isDictated) ? 'fact' : type,
    source: sourceOf(wish, isDictated),
    quotesMail: !isDictated && view.seesMail,
    ...{ aliases: wish.aliases, topic: wish.topic, people: othersIn(wish.people, view) },
    by: 'gardener',
  }
}

/** Only what the user has really dictated counts as their own words, whatever the curator says. */
function sourceOf({ source }: Wish, isDictated: boolean): string {
  if (isDictated) return 'dictation'
  return source && !isUsersOwnSource(source) ? source : 'gardener'
}

function othersIn(people: string[], { self }: GardenView): string[] {
  return people.filter((name) => !self.some((me) => me.toLowerCase() === name.toLowerCase()))
}

/** Leaves out of a wish what the memory doesn't speak of. A memory that becomes private would not be shown any more. */
function fitting(wish: Wish, memory: MemoryEntry, view: GardenView): Wish {
  const text = textOf(memory)
  const isPrivateTopic: (topic?: MemoryTopic) => boolean = (topic) => isSensitive({ topic })
  return {
    ...wish,
    topic: isPrivateTopic(wish.topic) && !sensitiveQuery(text) ? undefined : wish.topic,
    people: othersIn(wish.people, view).filter((name) => mentionsName(text, name)),
  }
}
