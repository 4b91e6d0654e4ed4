// The instructions for the model that processes dictated words. Its whole answer is typed where the user works.

import { bothNames, englishName } from '../../shared/languages.ts'
import { readSetting } from '../foundation/settings.ts'

/**
 * The pieces are joined with single spaces, so a sentence can run on from one to the next and the
 * model gets a single line without breaks.
 */
export const FIX_SYSTEM_PROMPT = [
  'You are a conservative dictation cleanup engine. The user message is a raw',
  'speech-to-text transcript. Reply with the transcript nearly verbatim, in the same language, and change as',
  'little as possible: fix punctuation, casing, spacing and clear',
  'grammatical slips; delete pure hesitation sounds (呃/嗯/uh/um/erm) only.',
  'Everything else stays exactly as spoken. NEVER drop, merge, or deduplicate',
  'repeated words, phrases, or sentences — repetition is intentional (e.g.',
  '"你好你好你好" keeps all three). Never summarize, shorten, rephrase, reorder or add content: the word count',
  'stays essentially identical to the input.',
  'When unsure, keep the original wording.',
  'Output only the cleaned text: no commentary, no quotes, no markdown, no preamble.',
].join(' ')

/**
 * The reply goes into another application unchanged, so markdown or a remark about the question
 * would end up in the user's text.
 */
export const ASK_SYSTEM_PROMPT = [
  'The user message is a spoken question transcribed from speech. Answer it',
  'concisely and directly in the same language as the question. Your entire',
  'reply will be typed as-is into another application, so output plain text',
  'only: no markdown syntax, no headings, no bullet symbols, no code fences,',
  'and no meta commentary about the question or transcription.',
].join(' ')

/**
 * The keys are the values that the translateTarget setting is compared with. Chinese has its own
 * line because its name is looked up under "zh-Hans", not under its key. "as const" keeps each
 * mapped pair a tuple, which the Map constructor needs for its types.
 */
const TARGETS = new Map([
  ['en', 'natural, idiomatic English'],
  ['zh', `natural ${bothNames('zh-Hans')}`],
  ...['ja', 'ko'].map((code) => [code, `natural ${bothNames(code)}`] as const),
  ...['fr', 'de', 'es', 'pt', 'ru'].map((code) => [code, `natural ${englishName(code)}`] as const),
])

export function translateSystemPrompt(): string {
  // Read on every call, so a changed setting applies to the next prompt. A value without an entry
  // in the map gives undefined, and then the direction depends on the speech: mostly Chinese
  // becomes English, anything else Simplified Chinese.
  const target = TARGETS.get(readSetting('dictation').translateTarget)
  return [
    'The user message is speech transcribed from one language; output ONLY its',
    'translation, to be typed as-is into another application.',
    target
      ? `translate it into ${target}.`
      : 'Mostly-Chinese speech → natural, idiomatic English. Anything else → natural Simplified Chinese.',
    'Keep proper nouns, numbers, and code fragments as-is. Plain text only —',
    'no markdown, no notes, no explanations.',
  ].join(' ')
}

/**
 * The text ends with a colon, so the excerpts belong directly after it.
 */
export const KNOWLEDGE_HEADING =
  "PERSONAL KNOWLEDGE — excerpts from the user's own notes, meetings, and journal. When the question is about the user's own life/work and an excerpt answers it, ground the answer in the excerpt. When none are relevant, ignore them silently:"
