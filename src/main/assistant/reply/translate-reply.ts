// Models sometimes answer in the language of a text that they have read. Such a reply is translated.

import { errMsg, excerpt, inOneLine } from '../../../shared/text.ts'
import { assistChat } from '../../gateway/models.ts'
import {
  isLanguageOf,
  langMismatch,
  type ReplyLang,
  translationTarget,
} from '../conversation/reply-language.ts'
import { mayWantAnotherLanguage, requestedReplyLang } from '../conversation/requested-language.ts'
import { splitReply, withoutMemories } from './reply-blocks.ts'

const SAMPLE_CHARS = 300

export interface Conversation {
  /** The message that the reply answers. */
  asked: string
  /** A message that shows the user's language. */
  sample: string
  /** The messages of the user that the model has seen, oldest first. */
  recent?: readonly string[]
}

/** Returns the reply in the language `lang`, unless the model had a reason to answer in another one. */
export async function inLanguage(
  lang: ReplyLang,
  reply: string,
  conversation: Conversation,
): Promise<string> {
  if (!langMismatch(lang, reply) || mayBeInAnother(reply, conversation)) return reply
  const { sample } = conversation
  console.log(`[bot] the reply came in the wrong language: it is translated to "${lang}"`)
  // Memories are not translated: with a translated topic, a private one would no longer be recognised.
  const { said, memories } = withoutMemories(reply)
  const messages = [
    { role: 'system' as const, content: instructions(lang, sample) },
    { role: 'user' as const, content: said },
  ]
  try {
    const translated = await assistChat(messages, { fast: true })
    if (!splitReply(translated).text) return reply
    return [withoutMemories(translated).said, memories].filter(Boolean).join('\n\n')
  } catch (error) {
    // A reply in the wrong language is better than none.
    console.warn('[bot] the reply stays as it came:', errMsg(error))
    return reply
  }
}

const RECENT_MESSAGES = 3

/** The model knows best which language is meant, as long as the user has written in it or has asked for a text in some language. */
function mayBeInAnother(reply: string, { asked, sample, recent = [] }: Conversation): boolean {
  if (mayWantAnotherLanguage([...recent, asked])) return true
  return requestedReplyLang(sample) === null && isLanguageOf(recent.slice(-RECENT_MESSAGES), reply)
}

function instructions(lang: ReplyLang, sample: string): string {
  const excerptOfSample = excerpt(inOneLine(sample), 0, SAMPLE_CHARS)
  const quoted =
    lang === 'other' && excerptOfSample
      ? ` The target language is the language of this excerpt of the user's own message — do not translate, quote or repeat the excerpt: «${excerptOfSample}».`
      : ''
  return `Translate the assistant reply below into ${translationTarget(lang)}.${quoted} Keep the meaning, tone and markdown structure; keep code, URLs, email addresses, proper names, numbers and marks such as [@notes] and [@internal] as they are. Lines starting with ">>>" stay as ">>>" lines with their text translated. Output ONLY the translated reply, nothing else.`
}
