// Answers questions about a meeting with what was said there, in the language of the meeting.

import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { isQuestion } from './kinds.ts'
import { type Meeting, readMeeting } from './meeting.ts'
import { passagesOf } from './passages.ts'
import { type SampleSummary, sampleSummary, withoutAnchor } from './samples.ts'
import { findAnswer, quote } from './search.ts'
import { languageFor, type Sentence } from './speech.ts'
import { recapOf } from './summary.ts'
import { promise, upper, voice, written } from './wording.ts'

/**
 * The sources are times or ids of excerpts. They stay empty if the answer isn't tied to single
 * sentences.
 */
interface Answer {
  text: string
  sources: string[]
}

/**
 * The lookahead leaves the label in the block that it opens.
 */
const OTHER_BLOCKS = /\n\n(?=MY NOTES:|EARLIER MEETINGS|KNOWLEDGE BASE|ATTACHED DOCUMENTS)/

/**
 * The part after "what did" can't run across "say" or "think", so "What did they talk about?" asks
 * for a summary, but "What did Priya say about the gates?" is left to the search by speaker.
 */
export const SUMMARY =
  /summar|recap|so far|\bdid i miss\b|what (?:is|was|did|were) (?:(?!say|think).)*\b(?:about|discuss|talk)|总结|概括|错过|[讨谈讲聊]论?了什么|(?:^|[们会议上里次家])都?说了什么/i
const PROMISED = /\bthey commit|promise|other participants|承诺|答应/i
const TASKS = /action items?|to-?dos?|next steps|行动项|待办|下一步/i
const DECIDED = /what .*(?:decide|agree)|decisions|决定了什么|定了什么|结论/i
const PRESENT =
  /^who (?:was|is|were|are) (?:there|here|in (?:the|this) (?:meeting|call))\b|(?:谁都?|哪些人)(?:参加|在场)/i
const OPEN = /\b(?:still|left) open\b|open questions|undecided|待定|没有?定|未定/i

/**
 * Unlike the search below, this always has a text, in the language of the context if nothing was
 * found.
 */
export function answerQuestion(question: string, context: string): Answer {
  return findInMeeting(question, context) ?? { text: nothing(languageFor(context)), sources: [] }
}

/** Returns null if nothing that was said answers the question. */
export function findInMeeting(question: string, context: string): Answer | null {
  // Without the label the whole context counts as the transcript.
  const [, transcript = context] = context.split('TRANSCRIPT:\n')
  const [spoken = '', ...others] = transcript.split(OTHER_BLOCKS)
  // The three attempts below go from narrow to wide, and the first result that isn't null ends the
  // search.
  const meeting = readMeeting(spoken)
  return (
    afterQuestion(question, meeting.speech) ??
    inGeneral(question, meeting) ??
    inParticular(question, meeting, others)
  )
}

/** In sentences. */
const LONGEST_REPLY = 3

/** If the question is a line of the transcript, what somebody else said next is its answer. */
function afterQuestion(question: string, speech: Sentence[]): Answer | null {
  // The last match counts, as a question can be asked twice. Comparing the end allows for words
  // before it, such as the speaker's name.
  const at = speech.findLastIndex((one) => isQuestion(one) && question.endsWith(one.text))
  if (at < 0) return null
  const after = speech.slice(at + 1)
  const next = after.findIndex(({ who }) => who !== speech[at]!.who)
  // Takes up to three sentences from the first other speaker on, then keeps only that person's:
  // Ben, Ben, Ana gives Ben's two. If nobody else spoke afterwards, the result is null and the
  // next attempt follows.
  const reply = next < 0 ? [] : after.slice(next, next + LONGEST_REPLY)
  const said = reply.filter(({ who }) => who === reply[0]!.who)
  return said.length > 0 ? { text: quote(said), sources: [said[0]!.at] } : null
}

function inGeneral(question: string, meeting: Meeting): Answer | null {
  const { promises, decisions, people } = meeting
  const person = people.find((name) => question.includes(name.split(' ')[0]!))
  // Holds the name only if the question is also about doing something, as in "What will Priya
  // do?".
  const isAboutTasksOf = person && /\b(?:will|do|task)\b|做|负责/i.test(question) ? person : null
  if (PRESENT.test(question) && people.length > 0) {
    return { text: new Intl.ListFormat(meeting.language).format(people), sources: [] }
  }
  const sample = sampleSummary(meeting.speech, 'You')
  // With a sample the lists below aren't used. A null from it leads straight on to the search by
  // words.
  if (sample) return fromSample(question, isAboutTasksOf, sample)

  // An empty list still gives an answer, which says that nothing was found, so the search by words
  // doesn't run after it.
  const list = (sentences: Sentence[], say: (one: Sentence) => string) => ({
    text: sentences.map((one) => `- ${say(one)}`).join('\n') || nothing(meeting.language),
    sources: sentences.slice(0, 3).map((one) => one.at),
  })
  if (isAboutTasksOf) {
    return list(
      promises.filter((one) => one.who === person),
      promise,
    )
  }
  if (SUMMARY.test(question)) return { text: recapOf(meeting), sources: [] }
  // This question is about the others, so what was said under the user's own labels is left out.
  if (PROMISED.test(question)) {
    return list(
      promises.filter((one) => !/^(?:you|mic)$/i.test(one.who)),
      promise,
    )
  }
  if (TASKS.test(question)) return list(promises, promise)
  if (DECIDED.test(question)) return list(decisions, (one) => written(one.text))
  return null
}

function fromSample(
  question: string,
  person: string | null,
  { recap, sections, language }: SampleSummary,
): Answer | null {
  if (SUMMARY.test(question)) return { text: recap.join(textIn(language, { en: ' ', zh: '' })), sources: [] }

  const lines = (name: string) => sections.get(name) ?? []
  const user = upper(voice('You', language)) + textIn(language, { en: ': ', zh: '：' })
  // Puts the user in front of their own tasks, so that they can stand in one list with those of
  // other people.
  const own = lines('action_items').map((line) => line.replace(/^- /, `- ${user}`))
  // The first true row wins, so the order matters: "What is still undecided?" fits both of the
  // last two patterns and has to reach the open questions first.
  const answers: [isAsked: boolean, lines: string[]][] = [
    [person !== null, lines('waiting_on').filter((line) => line.startsWith(`- ${person}`))],
    [PROMISED.test(question), lines('waiting_on')],
    [TASKS.test(question), [...own, ...lines('waiting_on')]],
    [OPEN.test(question), lines('Open Questions')],
    [DECIDED.test(question), lines('Decisions')],
  ]
  // No matching row gives null, but a matching row without lines is still an answer.
  const asked = answers.find(([isAsked]) => isAsked)?.[1]
  if (!asked) return null
  return {
    text: asked.map((line) => `- ${withoutAnchor(line)}`).join('\n') || nothing(language),
    sources: asked.flatMap((line) => /\[@([\d:]+)\]$/.exec(line)?.[1] ?? []).slice(0, 3),
  }
}

function inParticular(question: string, meeting: Meeting, others: string[]): Answer | null {
  const passages = passagesOf(meeting, others)
  const speaker = speakerAskedFor(question, meeting.people)
  // Written passages and excerpts have an empty speaker, so asking for a person leaves only what
  // was spoken.
  const said = speaker ? passages.filter(({ who }) => who.includes(speaker)) : passages
  // Takes the name out, so that it isn't searched for as if it were a topic.
  const asked = speaker ? question.replaceAll(speaker, '') : question
  // "What did Priya say?" doesn't name a topic, so the last thing that she said is the answer.
  const isAboutAll = speaker && !/about|关于/i.test(question)
  const found = findAnswer(asked, said) ?? (isAboutAll ? said.at(-1) : null)
  return found ? { text: found.text, sources: [found.source] } : null
}

/** The person in a question such as "What did Priya say about the gates?". The first name is enough. */
export function speakerAskedFor(question: string, people: string[]): string | undefined {
  // Without a verb of saying or thinking, a name in the question doesn't limit the search to that
  // person.
  if (!/\b(?:say|said|think|thought|promise)\b|说|觉得|认为|答应|承诺/.test(question)) return undefined
  return people.flatMap((name) => [name, name.split(' ')[0]!]).find((name) => question.includes(name))
}

function nothing(language: InterfaceLanguage): string {
  return textIn(language, {
    en: 'I found no answer in this meeting. I only look for the words of a question, and a language model could do more.',
    zh: '在这场会议里没找到答案。我只会按问题里的字去找，语言模型能做得更多。',
  })
}
