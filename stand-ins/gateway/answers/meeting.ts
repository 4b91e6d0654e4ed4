import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { isDecision, isOpen, isPromise, isQuestion } from './kinds.ts'
import { isChinese, isNamed, languageFor, readSpeech, type Sentence } from './speech.ts'
import { findTopics, type Topic, wordsOf } from './topics.ts'
import { task, written } from './wording.ts'

/** What was said in a meeting, sorted by kind. */
export interface Meeting {
  speech: Sentence[]
  topics: Topic[]
  /** The names of all speakers who are known by name, in the order in which they first spoke. */
  people: string[]
  language: InterfaceLanguage
  decisions: Sentence[]
  promises: Sentence[]
  open: Sentence[]
}

const SHORTEST_TASK = 4
const SHORTEST_OPEN = { chinese: 14, other: 42 }

export function readMeeting(transcript: string): Meeting {
  const speech = readSpeech(transcript)
  const whole = wholeSentences(speech)
  return {
    speech,
    topics: findTopics(whole),
    people: [...new Set(speech.map((one) => one.who))].filter(isNamed),
    language: languageFor(speech.map((one) => one.text).join(' ')),
    decisions: whole.filter((one) => isDecision(one) && namesThing(written(one.text))),
    promises: whole.filter((one) => isPromise(one) && namesThing(task(one))),
    open: openPoints(whole),
  }
}

// Leaves out the last sentence if the recording stopped in the middle of it, since half a promise would be misleading.
function wholeSentences(speech: Sentence[]): Sentence[] {
  const isWhole = ({ text }: Sentence) => /[.!?。！？…]["”」]?$/.test(text)
  return speech.some(isWhole) ? speech.slice(0, speech.findLastIndex(isWhole) + 1) : speech
}

/** Whether a text names a thing. "Let's try it" and "I'll do that" say nothing without the sentences around them. */
function namesThing(text: string): boolean {
  return text.length >= SHORTEST_TASK && wordsOf(text).length > 0
}

// If somebody only says "That's still open", the question beside it is the open point.
function openPoints(speech: Sentence[]): Sentence[] {
  const points = speech.flatMap((one, index) => {
    if (!isOpen(one)) return []
    const shortest = isChinese(one.text) ? SHORTEST_OPEN.chinese : SHORTEST_OPEN.other
    if (one.text.length >= shortest) return [one]
    const beside = [speech[index + 1], ...speech.slice(Math.max(0, index - 4), index).reverse()]
    return beside.find((other) => other && isQuestion(other)) ?? []
  })
  return [...new Set(points)]
}
