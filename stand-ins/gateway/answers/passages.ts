import type { Meeting } from './meeting.ts'
import { type SampleMinutes, sampleMinutes, withoutAnchor } from './samples.ts'
import type { Sentence } from './speech.ts'
import { upper } from './wording.ts'

// What a question about a meeting can be answered with.

export interface Passage extends Sentence {
  /** What a list of sources names: the time, or the id of an excerpt. */
  source: string
  /** The topic's name counts for every sentence under it. */
  topic: string
  /** A line of minutes, which says better what many sentences say. */
  isWritten?: true
  /** Where the topic landed. */
  isMain?: boolean
}

const EXCERPT = /^\[([KMD]\d+): .*\]$/
const FACTS = ['Key Discussion Points', 'Decisions', 'Open Questions', 'waiting_on', 'follow_ups', 'remember']

/** `others` are the excerpts that came beside the transcript. */
export function passagesOf({ speech, topics }: Meeting, others: string[]): Passage[] {
  const sample = sampleMinutes(speech, 'You')
  const spoken = speech.map((one) => {
    const topic = sample ? undefined : topics.find((other) => other.speech.includes(one))
    return { ...one, source: one.at, topic: topic?.name ?? '' }
  })
  return [...others.flatMap(excerpts), ...(sample ? writtenPassages(sample) : []), ...spoken]
}

function writtenPassages({ sections }: SampleMinutes): Passage[] {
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
