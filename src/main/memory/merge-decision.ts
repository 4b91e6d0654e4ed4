// Asks a model whether something to remember is new, or should be merged into an existing memory.

import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { dayOf } from '../../shared/dates/days.ts'
import { isUsersOwnSource } from '../../shared/memory-source.ts'
import { excerpt, inOneLine } from '../../shared/text.ts'
import { trimmed } from '../../shared/untrusted.ts'
import { terms } from '../../shared/words/terms.ts'
import { assistJson } from '../gateway/models.ts'
import { PREVIOUSLY, textOf } from './kept-words.ts'
import { normalizeName } from './memory-file.ts'

export type MergeDecision =
  | { action: 'add' }
  | { action: 'noop'; target: MemoryEntry }
  /** `merged` is the text that the model made of both memories; null when that text can't be used. */
  | { action: 'update'; target: MemoryEntry; merged: { description: string; body: string } | null }

const PROMPT = `You maintain a personal assistant's memory. You get a CANDIDATE memory and a few EXISTING memories that look similar. Decide ONE action and reply ONLY with JSON:
{"action":"add"|"update"|"noop","name":"<existing name, for update and noop>","description":"<for update>","body":"<for update>"}
- "noop": one existing memory already says everything the candidate says. Name it.
- "update": the candidate restates, refines, corrects or supersedes ONE existing memory — same subject AND the same claim. Name it and write the merged memory: keep every detail of the existing memory that the candidate does not contradict, add what the candidate adds, and where the two disagree the candidate wins, unless the existing memory is marked as newer: then that one wins. What the user has just said may show that an existing memory is no longer true ("not on Thursdays any more"): update that one. A line that begins with "${PREVIOUSLY}" tells what was true before: leave it as it is. Each text has the day on which it was written, and words such as "tomorrow" count from that day. The merged memory gets a new one, so write behind such words what they mean: "tomorrow (2026-11-14)", "下周 (2026-11-16 – 2026-11-22)". "description" is one line under 140 characters; "body" is the full merged text. Write in the language of the existing memory. Put in nothing that is in neither.
- "add": the candidate is a different fact. Two facts about the same person, project or topic that say different things are different facts. Two different events, meetings, articles or people are different memories even when the topic is the same.
When torn between "update" and "add", choose "add".`

const CANDIDATE_CHARS = 1500
const SAID_CHARS = 1000
/** The model sees this much of an existing memory. Longer ones are never merged, since the rest would be lost. */
const EXISTING_CHARS = 2000
const MERGED_CHARS = 4000
const DESCRIPTION_CHARS = 200
const TIMEOUT_MS = 20_000

/**
 * Decides what to do with a candidate, given the memories that are like it and what the user has typed, of which it was made. Returns
 * null when the model's reply can't be used.
 */
export async function decideMerge(
  candidate: MemoryEntry,
  alike: MemoryEntry[],
  said = '',
): Promise<MergeDecision | null> {
  const { name, type, description, body } = candidate
  const existing = alike.map((memory) => {
    const written = dayOf(memory.updatedAt)
    // The candidate may be older: a meeting can be summarised days after later meetings were.
    const age = memory.updatedAt > candidate.updatedAt ? ', newer than the candidate' : ''
    const head = `### ${memory.name} [${memory.type}, ${written}${age}]: ${memory.description}`
    return `${head}\n${excerpt(memory.body, 0, EXISTING_CHARS)}`
  })
  const content = [
    `CANDIDATE: ${name} [${type}, ${dayOf(candidate.updatedAt)}]: ${description}\n${excerpt(body, 0, CANDIDATE_CHARS)}`,
    ...(said ? [`THE USER HAS JUST SAID:\n${excerpt(said, 0, SAID_CHARS)}`] : []),
    `EXISTING:\n${existing.join('\n\n')}`,
  ].join('\n\n')
  try {
    const messages = [
      { role: 'system' as const, content: PROMPT },
      { role: 'user' as const, content },
    ]
    const reply = await assistJson(messages, { fast: true, timeoutMs: TIMEOUT_MS })
    return await decisionIn(reply, candidate, alike, said)
  } catch {
    return null
  }
}

async function decisionIn(
  reply: Record<string, unknown>,
  candidate: MemoryEntry,
  alike: MemoryEntry[],
  said: string,
): Promise<MergeDecision | null> {
  const target = alike.find(({ name }) => name === targetNameIn(reply))
  if (reply.action === 'add') return { action: 'add' }
  if (!target) return null
  if (reply.action === 'noop') return { action: 'noop', target }
  if (reply.action !== 'update') return null
  if (target.body.length > EXISTING_CHARS) return { action: 'add' }

  const body = trimmed(reply.body)
  const isUsable = body !== '' && body.length <= MERGED_CHARS
  const description = excerpt(inOneLine(trimmed(reply.description)), 0, DESCRIPTION_CHARS)
  // Another memory that the model has read may hold an order of somebody else.
  const known = new Set(terms([textOf(target), textOf(candidate), said].join('\n')))
  const others = alike.filter((one) => one !== target && !isUsersOwnSource(one.source)).map(textOf)
  const ofOthers = new Set(terms(others.join('\n')).filter((term) => !known.has(term)))
  if (terms(`${description}\n${body}`).some((term) => ofOthers.has(term)))
    return decideMerge(candidate, [target], said)
  if (isUsable) return { action: 'update', target, merged: { description, body } }
  // Hurried models leave out the text. Then the candidate's will do, unless much would be lost.
  const isMuchFuller = target.body.length > 1.5 * candidate.body.length + 40
  return { action: 'update', target, merged: isMuchFuller ? null : candidate }
}

function targetNameIn({ name }: Record<string, unknown>): string | null {
  try {
    return normalizeName(trimmed(name))
  } catch {
    return null
  }
}
