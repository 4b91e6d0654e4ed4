import type { DictationMode } from '../../shared/contract/dictation.ts'
import { delay } from '../foundation/delay.ts'
import { assistChat } from '../gateway/models.ts'
import { vocabularyPromptBlock } from '../knowledge/personal-vocabulary.ts'
import { searchWikiPages } from '../search/wiki-search.ts'
import {
  ASK_SYSTEM_PROMPT,
  FIX_SYSTEM_PROMPT,
  KNOWLEDGE_HEADING,
  translateSystemPrompt,
} from './dictation-prompts.ts'

/** Whoever waits for a sentence to be typed doesn't wait long for what else could be in it. */
const KNOWLEDGE_PATIENCE_MS = 1500
const EXCERPTS = 3

/** What becomes of dictated words: cleaned up, translated or answered. */
export async function runModel(mode: DictationMode, words: string): Promise<string> {
  const reply = await assistChat(
    [
      { role: 'system', content: await instructions(mode, words) },
      { role: 'user', content: words },
    ],
    { fast: mode !== 'ask' },
  )
  return reply.trim()
}

async function instructions(mode: DictationMode, words: string): Promise<string> {
  if (mode === 'ask') return ASK_SYSTEM_PROMPT + (await knowledgeAbout(words))
  const vocabulary = await vocabularyPromptBlock().catch(() => '')
  return (mode === 'fix' ? FIX_SYSTEM_PROMPT : translateSystemPrompt()) + vocabulary
}

/** For the end of the prompt; empty when nothing is known in time. */
async function knowledgeAbout(question: string): Promise<string> {
  const search = searchWikiPages(question).catch(() => [])
  const found = await Promise.race([search, delay(KNOWLEDGE_PATIENCE_MS).then(() => [])])
  if (found.length === 0) return ''
  const excerpts = found.slice(0, EXCERPTS).map(({ title, snippet }) => `- [${title}] ${snippet}`)
  return ['\n', KNOWLEDGE_HEADING, ...excerpts].join('\n')
}
