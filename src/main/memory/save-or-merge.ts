// Saves a memory without keeping the same thing twice. Callers needn't know the other memories: if one already says the
// same, the two are merged.

import type { MemoryEntry, SavedMemory } from '../../shared/contract/bot-memory.ts'
import { isUsersOwnSource, mayQuoteMail, meetingOfSource } from '../../shared/memory-source.ts'
import { losesSomebody } from '../../shared/words/particulars.ts'
import { logDecision } from '../foundation/log/evaluation-log.ts'
import { lastingWork } from '../foundation/running-work.ts'
import { activeEmbedModel } from '../search/meaning/embed.ts'
import { cleanAliases, cleanPeople } from './aliases-and-people.ts'
import { isWriteBlocked, type MemorySaveInput, memoryFrom, saveMemory } from './change-memories.ts'
import { describe, notKept, textsIn, textToJoin, withEarlier } from './earlier-texts.ts'
import { recordEvidence } from './evidence.ts'
import { isSameMatter, type MemoryText, saysAllOf, statementOf, textOf } from './kept-words.ts'
import { readMemory } from './memories.ts'
import { isIsoDate, normalizeName } from './memory-file.ts'
import { decideMerge, type MergeDecision } from './merge-decision.ts'
import { type Neighbour, nearestMemories, SAME_IN_WORDS } from './neighbours.ts'
import { isSensitive, sensitiveQuery } from './private-topics.ts'
import { reservedFor } from './reserved-names.ts'

interface SaveOrMergeInput extends MemorySaveInput {
  /** False to decide without asking a model. */
  decide?: boolean
  /** What the user has typed, if the memory was made of that. "Not on Thursdays any more" is often missing in the memory. */
  said?: string
  /**
   * Whether this is meant for the memory with the same name, if there is one. Without this, an equal name is taken for a coincidence,
   * since most names are made up by a model that doesn't know the other memories.
   */
  replacesNamesake?: boolean
}

const COMPARED = 3
/**
 * What a score of likeness means, for each way of comparing. From `near` on two memories say the same; from `far` on
 * they may, and a model is asked.
 */
const LIMITS = {
  e5: { near: 0.94, far: 0.87 },
  'bge-m3': { near: 0.9, far: 0.8 },
  words: { near: SAME_IN_WORDS, far: SAME_IN_WORDS },
}

const limitsOf = (isSemantic: boolean) => LIMITS[isSemantic ? activeEmbedModel().id : 'words']

/** The types of memories that only these writers may change, and nothing that was said in a meeting, for example. */
const USERS_OWN = ['user', 'preference', 'instruction']
const SPEAK_FOR_USER = ['user', 'chat', 'gardener']

/** Counts the memories that this module has saved, to notice when another one was saved during a wait. */
let saves = 0

/** Adds a memory, changes one that says nearly the same, or does nothing when all of it is known. */
export function saveOrMergeMemory(options: SaveOrMergeInput): Promise<SavedMemory> {
  return lastingWork('memory', () => compareAndSave(options))
}

async function compareAndSave(options: SaveOrMergeInput): Promise<SavedMemory> {
  const { decide = true, said, replacesNamesake, ...given } = options
  const input = { ...given, name: unreserved(given.name) }
  const candidate = memoryFrom(input)
  if (isWriteBlocked(input)) return { ...candidate, action: 'noop' }
  const namesake = replacesNamesake ? readMemory(candidate.name) : null
  if (namesake && saysAllOf(candidate, namesake))
    return update(input, candidate, { action: 'update', target: namesake, text: candidate })

  const savesBefore = saves
  const nearest = await nearestMemories(candidate, COMPARED)
  // What is only in a memory with a reserved name is lost when Ombrel writes that again, and it may steer later summaries.
  const neighbours = nearest.filter(({ memory }) => !reservedFor(memory.name))
  const proposed = await proposalFor(candidate, neighbours, { decide, said, namesake })
  // Another memory was saved during the wait and may say the same, so compare again. Nothing below waits before saving.
  if (saves !== savesBefore) return compareAndSave(options)
  const decision = safeDecision(proposed, candidate, { by: input.by ?? 'chat', said })
  log(candidate, decision, neighbours[0])
  if (decision.action === 'add') {
    return add(
      { ...input, sensitive: input.sensitive || continuesPrivateMatter(candidate, proposed, neighbours) },
      candidate,
    )
  }
  if (decision.action === 'update') return update(input, candidate, decision)
  recordEvidence(decision.target.name)
  if (input.by === 'user') await updateMarks(decision.target, candidate)
  return { ...decision.target, action: 'noop' }
}

/** Models make up names, and reserved ones belong to other modules. */
function unreserved(given: string): string {
  const name = normalizeName(given)
  return reservedFor(name) ? normalizeName(`noted-${name}`) : name
}

/**
 * Whether the candidate mentions a private matter that is known already, or has its name, which prompts show. Then it is private too,
 * under whatever topic it comes this time, and even if the model takes it for something new.
 */
function continuesPrivateMatter(
  candidate: MemoryEntry,
  proposed: MergeDecision,
  neighbours: Neighbour[],
): boolean {
  const soundsPrivate = sensitiveQuery(textOf(candidate))
  const isSameMatter = ({ memory, score, isSemantic }: Neighbour) => {
    const { near, far } = limitsOf(isSemantic)
    const isTarget = proposed.action !== 'add' && proposed.target.name === memory.name
    return isTarget || score >= near || (soundsPrivate && score >= far)
  }
  const namesake = readMemory(candidate.name)
  return (
    (namesake !== null && isSensitive(namesake)) ||
    neighbours.some((neighbour) => isSensitive(neighbour.memory) && isSameMatter(neighbour))
  )
}

/** Confirms a memory that the user has repeated, and marks it as private if the user said so this time. */
async function updateMarks(target: MemoryEntry, { status, topic, sensitive }: MemoryEntry): Promise<void> {
  const isPrivate = isSensitive({ topic, sensitive }) && !isSensitive(target)
  if (!isPrivate && (status || !target.status)) return
  await saveMemory({
    ...target,
    ...(isPrivate && { topic, sensitive }),
    status: status ?? null,
    by: 'user',
    date: 'keep',
  })
}

function log({ name }: MemoryEntry, { action }: Decision, nearest?: Neighbour): void {
  logDecision('memory', {
    kind: 'save',
    name,
    action,
    ...(nearest && {
      neighbor: nearest.memory.name,
      score: Number(nearest.score.toFixed(3)),
      semantic: nearest.isSemantic,
    }),
  })
}

/** Has a model decide, and falls back to the likeness alone when the model isn't asked or gives no usable reply. */
async function proposalFor(
  candidate: MemoryEntry,
  neighbours: Neighbour[],
  { decide, said, namesake }: Pick<SaveOrMergeInput, 'decide' | 'said'> & { namesake: MemoryEntry | null },
): Promise<MergeDecision> {
  const [nearest] = neighbours
  if (!nearest) return { action: 'add' }
  const { near, far } = limitsOf(nearest.isSemantic)
  // The user may correct a memory in quite other words, or in another language.
  const isFromUser = isUsersOwnSource(candidate.source)
  const alike = neighbours
    .filter(({ memory, score }) => isFromUser || score >= far || memory.name === candidate.name)
    .map(({ memory }) => memory)
  const answer = decide && alike.length > 0 ? await decideMerge(candidate, alike, said) : null
  if (answer && answer.action !== 'add') return answer
  if (!answer && namesake) return { action: 'update', target: namesake, merged: candidate }
  // A vector also depends on the name, so that even the same words may seem to say something else.
  const same = neighbours.find(({ memory }) => memory.body && memory.body === candidate.body)
  if (same) return { action: 'noop', target: same.memory }
  return !answer && nearest.score >= near
    ? { action: 'update', target: nearest.memory, merged: null }
    : { action: 'add' }
}

type Decision =
  | { action: 'add' }
  | { action: 'noop'; target: MemoryEntry }
  | { action: 'update'; target: MemoryEntry; text: MemoryText }

/**
 * Follows a proposal only if nothing gets lost by that. Otherwise the candidate stands above the text that it was to be merged with, or
 * becomes a new memory. Neither does much harm, since the memories are tidied at night.
 */
function safeDecision(
  proposed: MergeDecision,
  candidate: MemoryEntry,
  from: { by: string; said?: string },
): Decision {
  const { by, said = '' } = from
  if (proposed.action === 'add') return proposed
  const { target } = proposed
  // The memory may have changed while the model was thinking.
  const isCurrent = readMemory(target.name)?.body === target.body
  if (!isCurrent) return { action: 'add' }
  // With equal bodies, another description says nothing new.
  if (target.body && target.body === candidate.body) {
    const isNowTheirs = by === 'user' && countsForMore(candidate, target)
    return isNowTheirs ? { action: 'update', target, text: candidate } : { action: 'noop', target }
  }
  if (proposed.action === 'noop') {
    // The user asked for this to be remembered, so the model's word that it is known is not enough.
    return by === 'user' && !saysAllOf(target, candidate) ? { action: 'add' } : proposed
  }
  if (USERS_OWN.includes(target.type) && !SPEAK_FOR_USER.includes(by)) return { action: 'add' }
  if (wouldHide(candidate, target)) return { action: 'add' }
  // What others say may be newer, but it doesn't replace what the user has said.
  if (isUsersOwnSource(target.source) && !isUsersOwnSource(candidate.source)) return { action: 'add' }
  const { merged } = proposed
  if (merged?.body === target.body) return safeDecision({ action: 'noop', target }, candidate, from)
  // A correction leaves out what it corrects and nothing else, and only the newer memory can be one.
  const isNewer = candidate.updatedAt >= target.updatedAt
  // The description is by a model, which may have looked up there what the user hasn't said.
  const words = `${statementOf(candidate)}\n${said}`
  const before = textsIn({ text: statementOf(target), day: '' })
  // A careless model takes Tom's allergy for Ben's. Whether somebody has taken another's place is found out at night.
  const isOfSomebodyElse = losesSomebody(statementOf(target), `${merged?.body}\n${words}`)
  const corrects = merged && isNewer && !isOfSomebodyElse && notKept(merged.body, before, words).length === 0
  if (merged && (corrects || saysAllOf(merged, target))) return { action: 'update', target, text: merged }
  if (saysAllOf(candidate, target)) return { action: 'update', target, text: candidate }
  const belongs =
    merged && isNewer && mayStandAbove(candidate, target) && isSameMatter(merged.body, target.body)
  return belongs ? { action: 'update', target, text: above(candidate, target) } : { action: 'add' }
}

/** Whether both are the user's own words. Of an instruction, only the first line is followed. */
function mayStandAbove(candidate: MemoryEntry, target: MemoryEntry): boolean {
  return [candidate, target].every(({ source, type }) => isUsersOwnSource(source) && type !== 'instruction')
}

/** Puts what is new above what was said earlier. So it is plain which is which until the night, when the memories are tidied. */
function above(candidate: MemoryEntry, target: MemoryEntry): MemoryText {
  const body = withEarlier(statementOf(candidate), [textToJoin(target)])
  return { description: describe(body, candidate), body }
}

/** Whether a private matter would take with it what another memory tells: most prompts leave out what is private. */
function wouldHide(candidate: MemoryEntry, target: MemoryEntry): boolean {
  return isSensitive(candidate) && !isSensitive(target) && !saysAllOf(candidate, target)
}

/** Whether the same words count for more than before: only a wish that the user has told Ombrel is followed. */
function countsForMore({ source, type }: MemoryEntry, before: MemoryEntry): boolean {
  if (!isUsersOwnSource(source)) return false
  return !isUsersOwnSource(before.source) || (USERS_OWN.includes(type) && !USERS_OWN.includes(before.type))
}

/** Saves a new memory, under another name if there is already a different one with its name. */
function add(input: MemorySaveInput, candidate: MemoryEntry): Promise<SavedMemory> {
  const namesake = readMemory(candidate.name)
  const isSaidTwice = namesake?.body === candidate.body && namesake.description === candidate.description
  if (!namesake || isSaidTwice) return save(input, namesake ? 'update' : 'add')
  return save({ ...input, name: unusedName(candidate.name) }, 'add')
}

/** Returns this name, with a number if there is a memory that has it. */
export function unusedName(name: string): string {
  for (let number = 1; ; number++) {
    const other = number === 1 ? name : normalizeName(`${name.slice(0, 70)}-${number}`)
    if (!readMemory(other)) return other
  }
}

async function update(
  input: MemorySaveInput,
  candidate: MemoryEntry,
  { target, text }: Extract<Decision, { action: 'update' }>,
): Promise<SavedMemory> {
  // "Make that a rule" says nothing else that is new.
  const isNowRule = target.type === 'preference' && candidate.type === 'instruction' && input.by === 'user'
  const keepsType =
    ([...USERS_OWN, 'person'].includes(target.type) && !isNowRule) || candidate.type === 'fact'
  // A text that came from other people keeps their source, until nothing is left in it but what the user has said.
  const isReworded = isUsersOwnSource(input.source) && saysAllOf(candidate, text)
  // What a guest has said may have replaced what colleagues had.
  const isNewest = input.by === 'user' || meetingOfSource(input.source ?? '') !== null
  const both = isNewest ? [input.source, target.source] : [target.source, input.source]
  const sources = isReworded ? [input.source] : both
  const saved = await save(
    {
      ...input,
      name: target.name,
      description: text.description,
      body: text.body,
      type: keepsType ? target.type : candidate.type,
      source: sources.find((one) => !isUsersOwnSource(one)) ?? sources.find(Boolean),
      quotesMail: mayQuoteMail(input),
      expires: endAfter(target, input),
      aliases: input.aliases && [...(target.aliases ?? []), ...cleanAliases(input.aliases)],
      people: input.people && [...(target.people ?? []), ...cleanPeople(input.people)],
    },
    'update',
  )
  const isSaidAgain =
    saved.body === target.body && saved.description === target.description && saved.type === target.type
  recordEvidence(target.name, !isSaidAgain)
  return { ...saved, before: target }
}

/**
 * A memory without an end doesn't get one from what is added to it, and only the user can have it end earlier. What they add without
 * an end must not go with the rest.
 */
function endAfter({ expires }: MemoryEntry, { expires: wanted, by }: MemorySaveInput): string | undefined {
  if (expires && !isIsoDate(wanted)) return by === 'user' ? undefined : expires
  if (!expires || !isIsoDate(wanted)) return expires
  return by === 'user' || wanted > expires ? wanted : expires
}

async function save(input: MemorySaveInput, action: 'add' | 'update'): Promise<SavedMemory> {
  saves++
  const saved = await saveMemory(input)
  return saved ? { ...saved, action } : { ...memoryFrom(input), action: 'noop' }
}
