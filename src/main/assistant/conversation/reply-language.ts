// Decides in which language the assistant answers: the one that the user has asked for, or else that of the conversation.
// Most conversations are in Chinese or English, and contain names and terms of the other language.

import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { englishName, writtenLanguage } from '../../../shared/languages.ts'
import { countHan, HAN, HANGUL, KANA } from '../../../shared/words/east-asian.ts'
import { LETTERS_PER_HAN, lettersOf, withoutAddresses } from '../../../shared/words/language-of-text.ts'
import { isGoAhead } from './go-ahead.ts'
import {
  isOnlyALanguage,
  type KnownLang,
  mayWantAnotherLanguage,
  requestedReplyLang,
} from './requested-language.ts'

/**
 * "other" means whatever language the user writes in, if it is not Chinese. Any value besides "zh" and "other" is a
 * language that the user has asked for.
 */
export type ReplyLang = KnownLang | 'other'

/** The line that tells the model which language to answer in. `messages` are those of the user that it sees, oldest first. */
export function langLine(lang: ReplyLang, messages: readonly string[]): string {
  const decided = 'Reply language for this turn:'
  if (mayWantAnotherLanguage(messages)) {
    const usual =
      lang === 'other' ? "the language of the user's recent messages (not Chinese)" : nameFor(lang)
    return `${decided} ${usual}, unless the user has asked you for another one in their own words, which then holds until they ask for a change. A text that they want in some language, such as a translation or a mail, is written in that one. The language of earlier replies, retrieved notes or memories never decides.`
  }
  const otherTexts = 'earlier turns, retrieved notes or memories use.'
  if (lang === 'zh') {
    return `${decided} Chinese — decided from the user's recent messages or their own request. Write the ENTIRE reply in Chinese, whatever language the latest message, ${otherTexts}`
  }
  if (lang === 'other') {
    return `${decided} the language the user's recent messages are written in (it is not Chinese). Write the ENTIRE reply in that language, whatever language ${otherTexts}`
  }
  const name = nameFor(lang)
  return `${decided} ${name} — the user asked to be answered in it. Write the ENTIRE reply in ${name}, whatever language the user's messages, ${otherTexts}`
}

function nameFor(lang: KnownLang): string {
  if (lang === 'yue') return 'Cantonese (written Cantonese, Traditional Chinese characters)'
  return englishName(writtenLanguage(lang))
}

/** Names the language for the request to translate a reply. */
export function translationTarget(lang: ReplyLang): string {
  if (lang === 'other') return 'the language of the user message quoted at the end (not Chinese)'
  return nameFor(lang)
}

/** Whether the user has written a row. Ombrel itself writes the messages about a picture of the screen (📸). */
export function isWrittenByUser({ role, content }: BotMessage): boolean {
  return role === 'user' && !content.trim().startsWith('📸')
}

/**
 * The messages that show the user's language. "ok" is used in every language, and "German" isn't a request if it answers
 * the question into which language to translate a text.
 */
export function userLines(rows: readonly BotMessage[]): string[] {
  return rows
    .filter((row) => isWrittenByUser(row) && !isGoAhead(row.content))
    .filter((row) => !isOnlyALanguage(row.content) || !asksSomething(rows[rows.indexOf(row) - 1]))
    .map(({ content }) => content)
}

const asksSomething = (row: BotMessage | undefined) => row?.role === 'assistant' && /[?？]/.test(row.content)

/** The reply language for a conversation, or null if the user has written nothing yet that shows a language. */
export function chatReplyLanguage(rows: readonly BotMessage[]): ReplyLang | null {
  const { lang, sample } = pickReplyLang(userLines(rows))
  return sample ? lang : null
}

const COUNTED_MESSAGES = 3

/** Returns the reply language and the message that shows it. `messages` are those of the user, oldest first. */
export function pickReplyLang(messages: readonly string[]): { lang: ReplyLang; sample: string } {
  const newestFirst = messages.toReversed()
  // A language that the user has asked for is used until they ask for another one.
  for (const sample of newestFirst) {
    const lang = requestedReplyLang(sample)
    if (lang) return { lang, sample }
  }
  const [newest, ...earlier] = newestFirst
    .flatMap((sample) => {
      const lang = textLang(sample)
      return lang ? [{ lang, sample }] : []
    })
    .slice(0, COUNTED_MESSAGES)
  if (!newest) return { lang: 'other', sample: '' }
  const isOutvoted = earlier.length > 1 && earlier.every(({ lang }) => lang !== newest.lang)
  return isOutvoted ? earlier[0]! : newest
}

const KANA_OR_HANGUL = new RegExp(`[${KANA}${HANGUL}]`)
const HAN_LETTERS = new RegExp(`[${HAN}]`, 'g')
const ENGLISH_WORD =
  /\b(?:the|an?|and|or|but|to|of|in|on|at|for|with|from|about|is|are|was|were|be|been|do|does|did|can|could|would|should|will|you|your|i|we|they|it|this|that|what|how|why|when|where|please|my|me)\b/i

/**
 * Whether a text is Chinese ("zh") or not. Some names in another language don't change the result. Null without letters.
 */
export function textLang(text: string): 'zh' | 'other' | null {
  const words = withoutAddresses(text)
  if (KANA_OR_HANGUL.test(words)) return 'other'
  const { han, others } = lettersOf(words)
  if (han + others === 0) return null
  if (han === 0) return 'other'
  if (han * LETTERS_PER_HAN >= others) return 'zh'
  return ENGLISH_WORD.test(words.replace(HAN_LETTERS, ' ')) ? 'other' : 'zh'
}

const JUDGED_LETTERS = 20

/**
 * Whether a reply is wholly in a language other than `lang`. With a sentence in `lang`, the rest may be the text that
 * was asked for.
 */
export function langMismatch(lang: ReplyLang, reply: string): boolean {
  const prose = withoutAddresses(reply.replace(/```[\s\S]*?(?:```|$)/g, ''))
  const { han, others } = lettersOf(prose)
  const letters = han + others
  if (letters < JUDGED_LETTERS) return false
  if (lang === 'ja') return !new RegExp(`[${KANA}]`).test(prose)
  if (lang === 'ko') return !new RegExp(`[${HANGUL}]`).test(prose)
  const isJapaneseOrKorean = KANA_OR_HANGUL.test(prose)
  const parts = prose.split(/[\n.!?:;。！？：；]+/)
  if (lang === 'zh' || lang === 'yue') {
    return isJapaneseOrKorean || (han < 8 && others > letters * 0.8 && !parts.some(isChineseSentence))
  }
  return !isJapaneseOrKorean && han > letters * 0.15 && !parts.some(isOtherSentence)
}

/** Shorter parts may be names. */
const SENTENCE_LENGTH = 4

function isChineseSentence(part: string): boolean {
  const { han, others } = lettersOf(part)
  return han >= SENTENCE_LENGTH && others === 0
}

function isOtherSentence(part: string): boolean {
  return countHan(part) === 0 && (part.match(/\p{L}+/gu)?.length ?? 0) >= SENTENCE_LENGTH
}

/** Less than "ok thanks" and a name. */
const TELLING_LETTERS = 12

/** Whether one of these messages is in the same language as the reply, as far as `textLang` tells languages apart. */
export function isLanguageOf(messages: readonly string[], reply: string): boolean {
  const lang = textLang(reply)
  return messages.some((message) => {
    const { han, others } = lettersOf(message)
    return han * LETTERS_PER_HAN + others > TELLING_LETTERS && textLang(message) === lang
  })
}
