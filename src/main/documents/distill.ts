// Asks a language model for the title, the tags and a short summary of a document.

import type { ChatMessage } from '../../shared/contract/assist.ts'
import { stripFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { errMsg, excerpt, inOneLine, withoutSigns } from '../../shared/text.ts'
import { filledTexts, trimmed } from '../../shared/untrusted.ts'
import { languageDecisionLine } from '../../shared/words/dominant-language.ts'
import { passagesFor } from '../../shared/words/passages.ts'
import { objectIn } from '../gateway/reply-json.ts'

/** Sends messages to a language model and returns its answer. */
export type Chat = (messages: ChatMessage[]) => Promise<string>

export interface DistillResult {
  title: string
  tags: string[]
  summary?: string
  keyPoints: string[]
}

/**
 * The model gets the beginning of a long document, which says what it is about, and passages from the rest, since the
 * results may be anywhere.
 */
const BEGINNING_CHARS = 12_000
const REST_CHARS = 28_000

const DISTILL_SYSTEM = `You distill documents into knowledge-base entries. Reply with ONLY a JSON object — no markdown fences, no commentary — of this exact shape:
{"title": "...", "tags": ["..."], "summary": "...", "key_points": ["..."]}
Rules: "title" is short (under 10 words) and written in the document's own language. "tags" are 3-6 short lowercase kebab-case topics. "summary" is 2-4 sentences. "key_points" are 3-8 short bullets. Write summary and key_points in the document's language too.`

/**
 * Returns what the model says about a document. Without a model or a usable answer, the result contains only a title.
 */
export async function distill(text: string, titleHint?: string, chat?: Chat): Promise<DistillResult> {
  // The title of a web page may contain line breaks.
  const usual = excerpt(inOneLine(titleHint ?? '') || firstLine(text) || 'Untitled document', 0, 80)
  if (!chat) return { title: usual, tags: [], keyPoints: [] }
  const reply = await askModel(beginningAndMore(text), chat)
  return {
    title: excerpt(inOneLine(trimmed(reply.title)), 0, 120) || usual,
    tags: filledTexts(reply.tags).slice(0, 6).map(cleanTag).filter(Boolean),
    summary: trimmed(reply.summary) || undefined,
    keyPoints: filledTexts(reply.key_points)
      .slice(0, 8)
      .map((point) => excerpt(inOneLine(point), 0, 300)),
  }
}

function beginningAndMore(text: string): string {
  if (text.length <= BEGINNING_CHARS + REST_CHARS) return text
  const rest = text.slice(BEGINNING_CHARS).split('\n')
  return `${excerpt(text, 0, BEGINNING_CHARS)}\n${passagesFor('', rest, REST_CHARS)}`
}

async function askModel(text: string, chat: Chat): Promise<Record<string, unknown>> {
  const system = DISTILL_SYSTEM + languageDecisionLine(text, 'the document')
  try {
    const reply = await chat([
      { role: 'system', content: system },
      { role: 'user', content: text },
    ])
    return objectIn(reply) ?? {}
  } catch (error) {
    console.warn('[wiki] a document gets its own title, since no model answered:', errMsg(error))
    return {}
  }
}

/** Returns the first line with letters or digits, without the marks of a heading. Empty if there is none. */
export function firstLine(text: string): string {
  const line = stripFrontmatter(text)
    .split('\n', 200)
    .find((one) => /[\p{L}\p{N}]/u.test(one))
  return inOneLine(line?.replace(/^\s*#+/, '') ?? '')
}

function cleanTag(tag: string): string {
  return withoutSigns(tag.toLowerCase()).trim().replace(/\s+/g, '-').slice(0, 40)
}
