import type { Passage } from '../answers/passages.ts'
import { findAnswer } from '../answers/search.ts'
import { readSpeech } from '../answers/speech.ts'

const SPEAKER = /^## .+ {2}_\([\d:]*/
/** Lines that aren't sentences: headings, links to files, and details about the page itself. */
const NOT_A_SENTENCE = /^(?:#|\[|<!--|!\[|---|Source: )/

/** Below a transcript, this heading begins the text that was read from the screen, which nobody has said. */
const ON_SCREEN = /^(?:> ?)*## On screen\b.*$/m

/** The sentences of a text that can be answers. Those from a transcript have a speaker, and all others count as written. */
export function passagesIn(text: string, topic = ''): Passage[] {
  return text.split(ON_SCREEN).flatMap((part) => passagesOfPart(part, topic))
}

function passagesOfPart(text: string, topic: string): Passage[] {
  const lines = text.split('\n').map((line) => line.replace(/^(?:> ?)+/, ''))
  const wanted = lines.filter((line) => SPEAKER.test(line) || !NOT_A_SENTENCE.test(line))
  return readSpeech(wanted.map((line) => line.replace(/^\s*[-*] +/, '')).join('\n')).map((one) => ({
    ...one,
    source: topic,
    topic,
    ...(!one.who && { isWritten: true as const }),
  }))
}

/**
 * The sentence that answers a question best. Numbers have to match with the word before: "150 bar" doesn't answer "valve 150".
 * The subject of a question such as "Who is Ines?" has to be named.
 */
export function findIn(texts: string[], question: string, subject = ''): string | undefined {
  const numbers = question.match(/(?:\p{L}{4,} )?\d{2,}/gu) ?? []
  const passages = texts.flatMap((text) => passagesIn(text))
  const fitting = passages.filter(({ text }) => [subject, ...numbers].every((words) => text.includes(words)))
  return findAnswer(question, fitting)?.text
}
