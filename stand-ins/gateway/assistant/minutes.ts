import type { Passage } from '../answers/passages.ts'
import { findAnswer } from '../answers/search.ts'

// Answers a question out of the minutes that the assistant has read.

const SUMMARY = /summar|recap|about\b|discuss|talk|总结|概括|[讨谈说讲聊]论?了?什么/i
const LISTS: [asks: RegExp, heading: RegExp][] = [
  [/deci(?:de|sion)|agreed?\b|决定|结论|定了/i, /^(?:Decisions|决定)/],
  [/\bopen\b|undecided|待定|没定/i, /^(?:Open Questions|待定)/],
  [/action items?|to-?dos?|next steps|my tasks|行动项|待办|下一步/i, /^Action items/],
  [/waiting|promise|they commit|答应|承诺|等谁/i, /^Waiting on/],
]

/** Null when the minutes say nothing about it. */
export function answerFromMinutes(question: string, minutes: string): string | null {
  const [, ...parts] = minutes.split(/^#{2,3} (.*)\n/m)
  const sections = parts.flatMap((heading, at) => (at % 2 === 0 ? [{ heading, text: parts[at + 1]! }] : []))
  const [, wanted] = LISTS.find(([asks]) => asks.test(question)) ?? []
  const list = wanted && sections.find(({ heading }) => wanted.test(heading))
  if (list?.text.trim()) return list.text.trim()
  if (SUMMARY.test(question)) return sections.find(({ text }) => text.trim())?.text.trim() ?? null
  const lines = sections.flatMap(({ heading, text }) => passages(heading, text))
  return findAnswer(question, lines)?.text ?? null
}

function passages(topic: string, text: string): Passage[] {
  return text.split('\n').flatMap((line) => {
    const words = line.replace(/^[-*\s]+/, '').trim()
    return words
      ? [{ who: '', at: '', before: '', text: words, source: topic, topic, isWritten: true as const }]
      : []
  })
}

/** What of the found pages and memories answers the question best. */
export function answerFromTexts(question: string, texts: string[]): string | null {
  const lines = texts.flatMap((text) => passages('', text))
  return findAnswer(question, lines)?.text ?? null
}
