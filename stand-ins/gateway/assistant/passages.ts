import type { Passage } from '../answers/passages.ts'
import { findAnswer } from '../answers/search.ts'
import { readSpeech } from '../answers/speech.ts'

const SPEAKER = /^## .+ {2}_\([\d:]*/
/** Headings, links to files, and what the page says of itself. */
const NO_SENTENCE = /^(?:#|\[|<!--|!\[|---|Source: )/

/** The sentences of a text that can be answers: what was said names its speaker, and what was written stands for itself. */
export function passagesIn(text: string, topic = ''): Passage[] {
  const lines = text.split('\n').map((line) => line.replace(/^(?:> ?)+/, ''))
  const wanted = lines.filter((line) => SPEAKER.test(line) || !NO_SENTENCE.test(line))
  return readSpeech(wanted.map((line) => line.replace(/^\s*[-*] +/, '')).join('\n')).map((one) => ({
    ...one,
    source: topic,
    topic,
    ...(!one.who && { isWritten: true as const }),
  }))
}

/** The sentence that answers a question best. Whoever asks about "valve 150" is not helped by one about "150 bar". */
export function findIn(texts: string[], question: string): string | undefined {
  const numbers = question.match(/(?:\p{L}{4,} )?\d{2,}/gu) ?? []
  const passages = texts.flatMap((text) => passagesIn(text))
  const fitting = passages.filter(({ text }) => numbers.every((number) => text.includes(number)))
  return findAnswer(question, fitting)?.text
}
