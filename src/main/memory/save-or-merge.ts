// Saves what is to be remembered without keeping the same thing twice. Most who save don't know the other memories.

import type { MemoryEntry, SavedMemory } from '../../shared/contract/memory.ts'
import { isUsersOwnSource } from '../../shared/memory-source.ts'
import { lastingWork } from '../foundation/lasting-work.ts'
import { logDecision } from '../foundation/log/evaluation-log.ts'
import { activeEmbedModel } from '../search/meaning/embed.ts'
import { cleanAliases, cleanPeople } from './aliases-and-people.ts'
import { isWriteBlocked, type MemorySaveInput, memoryFrom, saveMemory } from './change-memories.ts'
import { recordEvidence } from './evidence.ts'
import { joinsBoth, type MemoryText, saysAllOf } from './kept-words.ts'
import { readMemory } from './memories.ts'
import { isIsoDate, normalizeName } from './memory-file.ts'
import { decideMerge, type MergeDecision } from './merge-decision.ts'
import { type Neighbour, nearestMemories, SAME_IN_WORDS } from './neighbours.ts'
import { CONTACTS, SUMMARY_STYLE_PREFIX } from './own-names.ts'
import { isSensitive } from './private-topics.ts'
import { areAboutTwoPeople } from './same-person.ts'

interface SaveOrMergeInput extends MemorySaveInput {
  /** False to decide without the model. */
  decide?: boolean
  /**
   * For who knows the memories: the one of that name is meant and says only this from now on. A name that was made up
   * without a look at them may belong to another matter.
   */
  replacesNamesake?: boolean
}

const COMPARED = 3
/** How like two texts are: from `near` on they say the same, from `far` on they may, and the model is asked. */
const BANDS = {
  e5: { near: 0.94, far: 0.87 },
  'bge-m3': { near: 0.9, far: 0.8 },
  words: { near: SAME_IN_WORDS, far: Number.POSITIVE_INFINITY },
}

/** What only the user, or who speaks for the user, decides about. */
const USERS_OWN = ['user', 'preference', 'instruction']
const SPEAK_FOR_USER = ['user', 'chat', 'gardener']

/** How many memories were saved here. */
let saves = 0

/** Adds a memory, changes the one that says the same, or finds that nothing is new. */
export function saveOrMergeMemory(options: SaveOrMergeInput): Promise<SavedMemory> {
  return lastingWork('memory', () => saveAsKnown(options))
}

async function saveAsKnown(options: SaveOrMergeInput): Promise<SavedMemory> {
  const { decide = true, replacesNamesake = false, ...input } = options
  const candidate = memoryFrom(input)
  if (isWriteBlocked(input)) return { ...candidate, action: 'noop' }
  if (replacesNamesake && readMemory(candidate.name)) return save(input, 'update')

  const savesBefore = saves
  const neighbours = await nearestMemories(candidate, COMPARED)
  const proposed = await proposalFor(candidate, neighbours, decide)
  // Another one was saved meanwhile and may say the same. From here on nobody comes in between.
  if (saves !== savesBefore) return saveAsKnown(options)
  const decision = checked(proposed, candidate, input.by ?? 'chat')
  log(candidate, decision, neighbours[0])
  if (decision.action === 'add') {
    return add({ ...input, sensitive: input.sensitive || isOfPrivateMatter(candidate, proposed) }, candidate)
  }
  if (decision.action === 'update') return update(input, candidate, decision)
  recordEvidence(decision.target.name)
  if (input.by === 'user') await markAsSaid(decision.target, candidate)
  return { ...decision.target, action: 'noop' }
}

/** Whether it speaks of the same matter as a private memory, though the two can't be one. */
function isOfPrivateMatter(candidate: MemoryEntry, proposed: MergeDecision): boolean {
  if (proposed.action === 'add') return false
  return isSensitive(proposed.target) && !areAboutTwoPeople(candidate, proposed.target)
}

/** The words are known, but the user may have confirmed them, or said that they are private. */
async function markAsSaid(target: MemoryEntry, { status, topic, sensitive }: MemoryEntry): Promise<void> {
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

async function proposalFor(
  candidate: MemoryEntry,
  neighbours: Neighbour[],
  mayAsk: boolean,
): Promise<MergeDecision> {
  const [nearest] = neighbours
  if (!nearest) return { action: 'add' }
  const { near, far } = BANDS[nearest.isSemantic ? activeEmbedModel().id : 'words']
  const alike = neighbours
    .filter(({ memory, score }) => score >= far || memory.name === candidate.name)
    .map(({ memory }) => memory)
  const answer = mayAsk && alike.length > 0 ? await decideMerge(candidate, alike) : null
  if (answer) return answer
  return nearest.score >= near
    ? { action: 'update', target: nearest.memory, merged: null }
    : { action: 'add' }
}

type Decision =
  | { action: 'add' }
  | { action: 'noop'; target: MemoryEntry }
  | { action: 'update'; target: MemoryEntry; text: MemoryText }

/** What may be done of a proposal without losing anything. One memory too many is tidied up at night. */
function checked(proposed: MergeDecision, candidate: MemoryEntry, by: string): Decision {
  if (proposed.action === 'add') return proposed
  const { target } = proposed
  // It may have changed while the model thought.
  const isCurrent = readMemory(target.name)?.body === target.body
  // What stands among the contacts leaves them again one day.
  if (!isCurrent || areAboutTwoPeople(candidate, target) || target.name === CONTACTS) return { action: 'add' }
  // A description only repeats it.
  if (target.body && target.body === candidate.body) return { action: 'noop', target }
  if (proposed.action === 'noop') {
    // Whoever asked for it wants to find it again, even if the model was wrong.
    return by === 'user' && !saysAllOf(target, candidate) ? { action: 'add' } : proposed
  }
  const isOtherKind = isStyleRule(target) !== isStyleRule(candidate)
  if ((USERS_OWN.includes(target.type) || isOtherKind) && !SPEAK_FOR_USER.includes(by)) {
    return { action: 'add' }
  }
  const { merged } = proposed
  const [older, newer] = target.updatedAt > candidate.updatedAt ? [candidate, target] : [target, candidate]
  if (merged && joinsBoth(merged, older, newer)) return { action: 'update', target, text: merged }
  return saysAllOf(candidate, target) ? { action: 'update', target, text: candidate } : { action: 'add' }
}

/** What is said in a meeting must never become one. */
function isStyleRule({ name }: MemoryEntry): boolean {
  return name.startsWith(SUMMARY_STYLE_PREFIX)
}

function add(input: MemorySaveInput, candidate: MemoryEntry): Promise<SavedMemory> {
  const namesake = readMemory(candidate.name)
  const isSaidTwice = namesake?.body === candidate.body && namesake.description === candidate.description
  if (!namesake || isSaidTwice) return save(input, namesake ? 'update' : 'add')
  return save({ ...input, name: unusedName(candidate.name) }, 'add')
}

function unusedName(name: string): string {
  for (let number = 2; ; number++) {
    const other = normalizeName(`${name.slice(0, 70)}-${number}`)
    if (!readMemory(other)) return other
  }
}

async function update(
  input: MemorySaveInput,
  candidate: MemoryEntry,
  { target, text }: Extract<Decision, { action: 'update' }>,
): Promise<SavedMemory> {
  const keepsType = [...USERS_OWN, 'person'].includes(target.type) || candidate.type === 'fact'
  // Once others have had a word in it, it stays so until the user puts it in words of their own.
  const isReworded = input.by === 'user' && text.body === candidate.body
  const sources = isReworded ? [input.source] : [target.source, input.source]
  const fromOthers = sources.find((one) => !isUsersOwnSource(one))
  const [source, otherSource] =
    input.by === 'user' ? [input.source, target.source] : [target.source, input.source]
  const saved = await save(
    {
      ...input,
      name: target.name,
      description: text.description,
      body: text.body,
      type: keepsType ? target.type : candidate.type,
      source: fromOthers ?? (source || otherSource),
      // What was to stay for good does so whatever is added to it.
      expires: target.expires && isIsoDate(input.expires) ? input.expires : target.expires,
      aliases: input.aliases && [...(target.aliases ?? []), ...cleanAliases(input.aliases)],
      people: input.people && [...(target.people ?? []), ...cleanPeople(input.people)],
    },
    'update',
  )
  const isSaidAgain =
    saved.body === target.body && saved.description === target.description && saved.type === target.type
  recordEvidence(target.name, !isSaidAgain)
  return saved
}

async function save(input: MemorySaveInput, action: 'add' | 'update'): Promise<SavedMemory> {
  saves++
  const saved = await saveMemory(input)
  return saved ? { ...saved, action } : { ...memoryFrom(input), action: 'noop' }
}
