/*
 * Decides what a request to save refers to and hands it to one of two tools, or asks back when
 * there is nothing to save. Text given in the request itself comes before attached files and the
 * last answer, and a picture is saved along with it. The title is read separately from the
 * request's wording.
 */
import { textIn } from '../../../src/shared/interface-language.ts'
import { upper } from '../answers/wording.ts'
import { doAndTell, type Move, resultOf } from './move.ts'
import type { Talk } from './talk.ts'

/** Saves what the user means to Knowledge: a text, the attached files, a picture, or else the last answer. */
export function saveToKnowledge(talk: Talk): Move {
  const { question, files, before, language } = talk
  const given = /(?:[:：]| that says\b)\s*([\s\S]+)$/.exec(question)?.[1]
  // The second condition matters on a later pass: if add_file_to_knowledge answers that the last
  // attachment is a picture, the file branch is skipped and the picture can be saved instead.
  const meansPicture =
    (talk.hasPicture && !talk.hasFiles) ||
    resultOf(talk, 'add_file_to_knowledge')?.includes('attached last is a picture')
  if (!given && files.length > 0 && !meansPicture) return doAndTell(talk, 'add_file_to_knowledge', {})
  const title = titleIn(question)
  if (talk.hasPicture || (!given && talk.seesPicture)) {
    return doAndTell(talk, 'save_to_knowledge', {
      content:
        given ??
        (talk.pictureText || textIn(language, { en: 'A screenshot from the chat', zh: '聊天里的截图' })),
      title,
      with_image: true,
    })
  }
  if (!given && /\bmeeting\b|会议|纪要/i.test(question)) {
    return textIn(language, {
      en: 'Each meeting is in Knowledge already, with its summary.',
      zh: '每场会议都已经在知识库里了，纪要也在。',
    })
  }
  // A title without text, as in "Write a page about onboarding", leads to the question below; the
  // last answer is used only when no title was named either.
  const content = given ?? (title ? undefined : before.findLast(({ role }) => role === 'assistant')?.text)
  if (!content) return textIn(language, { en: 'What shall the page say?', zh: '页面里写什么？' })
  return doAndTell(talk, 'save_to_knowledge', { content: upper(content), title })
}

/** The title in a request such as "Write a page about onboarding: …". */
function titleIn(question: string): string | undefined {
  // The lazy groups stop at the colon, so "a page about onboarding: Ask Ben" gives "onboarding".
  const [, english, chinese] =
    /\bpage (?:about|on|for|called|named) ([^:]+?)(?=:| that says\b|$)|一?页关于([^:：]+?)的?(?=[:：]|$)/i.exec(
      question,
    ) ?? []
  const title = (english ?? chinese)?.trim()
  return title && upper(title)
}
