// Saves what the user types on the page of memories: new things to remember, and corrections.

import type { CorrectedMemory, SavedMemory } from '../../shared/contract/bot-memory.ts'
import { excerpt, localDateStamp } from '../../shared/text.ts'
import { trimmed } from '../../shared/untrusted.ts'
import { mergeTexts } from '../../shared/words/merge-texts.ts'
import { assistJson } from '../gateway/models.ts'
import { beginningOf, saveMemory, versionNow } from './change-memories.ts'
import { keepsWhatWasSaid, repeatsWhatIsGone } from './kept-words.ts'
import { readMemory } from './memories.ts'
import { saveOrMergeMemory } from './save-or-merge.ts'

const PROMPT =
  'You file one sentence the user typed into a personal assistant\'s memory. Reply ONLY with JSON: {"name":"<short kebab-case id, ascii>","description":"<one line, in the SAME language as the sentence>","type":"user"|"preference"|"project"|"decision"|"fact","topic":"health"|"money"|"other","body":"<the fact, restated in the SAME language as the sentence, first person about the user is written as "the user …">","aliases":["<3-6 short search words, both Chinese and English>"]}. Language: write description and body in the language the sentence is written in — an English sentence stays English, a Chinese sentence stays Chinese; never translate. Only the aliases mix both languages. "user" = who they are (job, family, places); "preference" = how they like things done; "project" = ongoing work; "decision" = something they decided; "fact" = anything else. "topic" is "health" or "money" when the sentence is about the user\'s own health or finances. Keep the body faithful — no invented detail.'

/** Longer texts are kept as typed, since a model would leave out parts of them. */
const REWORDED_CHARS = 1000
const TIMEOUT_MS = 20_000

/**
 * Remembers what the user has typed. A model gives it a name and a kind and words it as a memory; when the model fails
 * or changes the meaning, the text is kept as typed.
 */
export async function rememberText(typed: string): Promise<SavedMemory> {
  const text = typed.trim()
  if (!text) throw new Error('empty')
  const typedOnly = { description: beginningOf(text), body: text }
  const mayReword = text.length <= REWORDED_CHARS
  const filed = await askHowToFile(excerpt(text, 0, REWORDED_CHARS))
  const name = trimmed(filed?.name)
  const restated = {
    description: trimmed(filed?.description) || typedOnly.description,
    body: trimmed(filed?.body) || text,
  }
  return saveOrMergeMemory({
    ...(mayReword && keepsWhatWasSaid(restated, typedOnly) ? restated : typedOnly),
    name: /[a-z0-9]/i.test(name) ? name : `note-${localDateStamp()}-${Date.now() % 100_000}`,
    type: trimmed(filed?.type),
    topic: trimmed(filed?.topic),
    aliases: filed?.aliases,
    source: 'you',
    // The user's word confirms what Ombrel had only guessed.
    status: null,
    by: 'user',
    // When the model has just failed, don't wait for it again to compare memories.
    decide: filed !== null && mayReword,
  })
}

/** Asks a model how to file a sentence. Returns null when that fails. */
async function askHowToFile(text: string): Promise<Record<string, unknown> | null> {
  const messages = [
    { role: 'system' as const, content: PROMPT },
    { role: 'user' as const, content: text },
  ]
  try {
    return await assistJson(messages, { fast: true, noThink: true, timeoutMs: TIMEOUT_MS })
  } catch {
    return null
  }
}

/**
 * Stores the user's correction of a memory's text. `corrected` is the text that the user saw when they began: what was
 * added to the memory since then stays. Returns null when the memory is gone.
 */
export async function updateMemoryBody(
  name: string,
  typed: string,
  corrected: string,
): Promise<CorrectedMemory | null> {
  const memory = readMemory(name)
  if (!memory) return null
  const before = versionNow(memory)
  const body = mergeTexts(corrected, typed.trim(), memory.body).trim()
  // The assistant sees only the description of most memories, so the description must not repeat what was corrected.
  const isOutdated = body && repeatsWhatIsGone(memory.description, memory.body, body)
  const description = isOutdated ? beginningOf(body) : memory.description
  // What the user writes here stays, even if Ombrel had only made a note for some day.
  const expires = body === memory.body ? memory.expires : undefined
  const changed = { description, body, expires, state: undefined, status: null }
  const saved = await saveMemory({ ...memory, ...changed, by: 'user' })
  return saved && { ...saved, before: { ...before, successor: saved.body } }
}
