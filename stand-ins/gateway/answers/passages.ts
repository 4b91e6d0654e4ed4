// The sentences with which a question about a meeting can be answered.

import type { Meeting } from './meeting.ts'
import { type SampleSummary, sampleSummary, withoutAnchor } from './samples.ts'
import type { Sentence } from './speech.ts'
import { upper } from './wording.ts'

export interface Passage extends Sentence {
  /** Where the sentence comes from, for the list of sources: a time, or the id of an excerpt. */
  source: string
  /** The name of the topic to which the sentence belongs. */
  topic: string
  /** The sentence comes from a written summary, so it is better than what was said. */
  isWritten?: true
  /** The sentence is the main point of its topic. */
  isMain?: boolean
}

const EXCERPT = /^\[([KMD]\d+): .*\]$/
const FACTS = ['Key Discussion Points', 'Decisions', 'Open Questions', 'waiting_on', 'follow_ups', 'remember']

/** All sentences that can be answers. `others` are the excerpts from other places that were sent with the transcript. */
export function passagesOf({ speech, topics }: Meeting, others: string[]): Passage[] {
  const sample = sampleSummary(speech, 'You')
  const spoken = speech.map((one) => {
    const topic = sample ? undefined : topics.find((other) => other.speech.includes(one))
    return { ...one, source: one.at, topic: topic?.name ?? '' }
  })
  return [...others.flatMap(excerpts), ...(sample ? writtenPassages(sample) : []), ...spoken]
}

function writtenPassages({ sections }: SampleSummary): Passage[] {
  let topic = ''
  return FACTS.flatMap((name) => sections.get(name) ?? []).map((line) => {
    const plain = withoutAnchor(line)
    const [, head, text = plain] = /^\*\*(.+)\*\*[:：] ?(.*)$/.exec(plain) ?? []
    if (!line.startsWith(' ')) topic = head ?? ''
    const source = /\[@([\d:]+)\]$/.exec(line)?.[1] ?? ''
    const isMain = head !== undefined
    return { who: '', at: '', before: '', text: upper(text), source, topic, isWritten: true, isMain }
  })
}

function excerpts(block: string): Passage[] {
  let source = ''
  return block.split('\n').flatMap((text) => {
    source = EXCERPT.exec(text)?.[1] ?? source
    return source && !EXCERPT.test(text) ? [{ who: '', at: '', before: '', text, source, topic: '' }] : []
  })
}
